import { oneOf } from '#bridge/shapes.ts'
import { interruptedPhase, owedFailure, type FailureDelivery } from '../journal/journal-record.ts'
import { loginContext } from '../publishing-context.ts'
import { shouldExpirePlatformAccount } from '../publishing-platforms.ts'
import { failureCodeOf } from './failure-diagnostics.ts'
import type { HeldTask } from './held-task.ts'

const isEnded = oneOf(['failed', 'uncertain', 'cancelled'])

/**
 * Tells the service that the attempt has ended without a receipt, which frees its lease. Never throws:
 * what doesn't arrive stays owed in the record. It goes out under the login, so that a job of a queue
 * that was stopped still gets through.
 */
export async function reportFailure(
  held: HeldTask,
  reason: FailureDelivery['reason'] = 'interrupted',
): Promise<void> {
  const { claim, receipt, phase, failureDelivery: earlier } = held.record
  if (!claim || receipt || earlier?.state === 'delivered') return
  const delivery = owedFailure(phase, earlier?.reason ?? reason)
  await keep(held, delivery)
  const row = await sendReport(held, delivery.reason).catch(() => undefined)
  if (!isEnded(row?.status)) return
  const { receiptFollowup } = held.record
  // Whoever has stopped the task at the service looks for its post themselves.
  if (receiptFollowup && row?.cancelRequested) {
    held.amend({ receiptFollowup: { ...receiptFollowup, state: 'paused' } })
  }
  await keep(held, { ...delivery, state: 'delivered' })
  await expireLoginRequiredAccount(held)
}

/** Reports an attempt that can't go on, and saves it as stopped or, past the boundary, as uncertain. */
export async function endAttempt(held: HeldTask): Promise<void> {
  await reportFailure(held)
  await held.save({ phase: interruptedPhase(held.record.phase) })
}

/** Lets the service know when an attempt has failed for want of a login, also if it hears so late. Never throws. */
export async function expireLoginRequiredAccount({
  core,
  context,
  record,
}: HeldTask): Promise<void> {
  const { claim, failure, credentialSavedAt } = record
  if (!claim || !shouldExpirePlatformAccount(claim.task.platformKey, failure?.code)) return
  const login = loginContext(context)
  const latest = await core.credential(login, claim.task).catch(() => undefined)
  // Its user has signed in since.
  if (latest && latest.savedAt !== credentialSavedAt) return
  const path = `/platform-accounts/${encodeURIComponent(claim.task.platformAccountId)}/expire`
  await login.request(path, { method: 'POST', body: {} }).catch(() => {})
}

/** A full disk doesn't keep the report back, and the caller's next save tries again. */
async function keep(held: HeldTask, failureDelivery: FailureDelivery): Promise<void> {
  held.amend({ failureDelivery })
  await held.save().catch(() => {})
}

async function sendReport(held: HeldTask, reason: string) {
  const { failure } = held.record
  const login = loginContext(held.context)
  try {
    return await held.callLeased('fail', { reason, ...failure }, login)
  } catch (error) {
    // An older service knows neither code nor stage.
    if (!failure || failureCodeOf(error) !== 'INVALID_PUBLISH_REQUEST') throw error
    return held.callLeased('fail', { reason }, login)
  }
}
