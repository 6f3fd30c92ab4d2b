import { oneOf } from '#bridge/shapes.ts'
import { publishingFailureCode } from '../../../diagnostics/events/failure-code.ts'
import type { ImagePolicy, PublishingAdapter } from '../../adapter-contract.ts'
import { diagnose, failureCodeOf } from '../failure-diagnostics.ts'
import { endAttempt } from '../failure-report.ts'
import { assertPreparedTitle, type Submission } from './submit-boundary.ts'
import type { TaskRun } from './task-run.ts'

export const LOGIN_RENEWED = '账号凭证已更新，请重新打开审核'

/** Has the adapter prepare the content. A failure that the user can mend leaves the review open. */
export async function prepareContent(
  run: TaskRun,
  adapter: PublishingAdapter<{ title: string }>,
  imagePolicy: ImagePolicy,
): Promise<Submission['prepared']> {
  const { held, operation } = run
  try {
    const { article } = held.claim
    const prepared = await adapter.prepare?.({ article, imagePolicy, signal: operation.signal })
    run.assertRunning()
    assertPreparedTitle(held, prepared)
    await held.unchangedCredential(LOGIN_RENEWED)
    run.assertRunning()
    return prepared
  } catch (error) {
    throw await recordFailure(run, error)
  }
}

/** Answers the failure to pass on. */
async function recordFailure(run: TaskRun, error: unknown): Promise<unknown> {
  const { held, operation } = run
  const wasStopped = operation.signal.aborted
  run.end()
  diagnose(held, error, 'prepare', stageOf(error))
  // The renewal stops a run whose login was replaced, and the adapter then only says "stopped".
  const failure = wasStopped && !concernsLogin(error) ? ((await loginFailure(run)) ?? error) : error
  await held.save({ failure: { code: publishingFailureCode(failure), stage: stageOf(failure) } })
  if (concernsLogin(failure)) {
    // What the adapter has prepared, such as a video's file, goes with the signal that it was given.
    operation.controller.abort(failure)
    operation.controller = new AbortController()
  } else if (wasStopped) {
    held.core.forget(operation)
    await endAttempt(held)
  }
  return failure
}

async function loginFailure({ held }: TaskRun): Promise<unknown> {
  return held.unchangedCredential(LOGIN_RENEWED).then(
    () => undefined,
    (error: unknown) => (concernsLogin(error) ? error : undefined),
  )
}

function concernsLogin(error: unknown): boolean {
  return oneOf(['CREDENTIAL_MISSING', 'CREDENTIAL_CHANGED'])(failureCodeOf(error))
}

function stageOf(error: unknown): 'images' | 'writing' {
  return failureCodeOf(error).includes('_IMAGE_') ? 'images' : 'writing'
}
