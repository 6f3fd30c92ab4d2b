import type { BridgeReply } from '#bridge/channel.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'

/**
 * The reply of a channel to one request. A coded failure keeps its code and text; any other becomes
 * the channel's general one, since its words were never meant for the user.
 */
export async function bridgeReply<T>(
  general: { code: string; message: string },
  work: () => Promise<T>,
): Promise<BridgeReply<T>> {
  try {
    return { ok: true, data: await work() }
  } catch (error) {
    const { code, message } = error instanceof UserFacingError ? error : general
    return { ok: false, code, message }
  }
}
