import { channelError, type ChannelFailures, type SendRequest } from '#bridge/channel.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'

export type DemoRequest = Record<string, unknown>
export type Answers = Record<string, (request: DemoRequest) => unknown>

/** A channel that knows some actions and refuses the others, as the host refuses what it can't do. */
export function demoChannel(failures: ChannelFailures, answers: Answers): SendRequest {
  const known: Answers = { detach: () => null, ...answers }
  return async (request) => {
    const answer = known[String(request.action)]
    try {
      if (!answer) throw channelError(failures.general)
      return { ok: true, data: await answer(request) }
    } catch (error) {
      const { code, message } = error instanceof UserFacingError ? error : failures.general
      return { ok: false, code, message }
    }
  }
}
