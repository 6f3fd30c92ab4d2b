import { oneOf } from '#bridge/shapes.ts'
import {
  holdsLease,
  interruptedPhase,
  type PublishingJournalRecord,
} from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { isUnanswered, publishFail } from '../publishing-error.ts'
import { sendRetryClaim } from './claim/claim-request.ts'
import { endAttempt, reportFailure } from './failure-report.ts'
import { HeldTask } from './held-task.ts'
import type { ManagerCore } from './manager-core.ts'
import { syncReceipt } from './receipts/receipt-delivery.ts'
import { taskKey, type TaskOperation } from './task-operation.ts'

const hasEnded = oneOf(['receipt', 'done', 'stopped'])

/** Brings the window of a task to the front: the one that works, or the one left to the user. */
export function focusTask(core: ManagerCore, context: PublishingContext, taskId: string): void {
  context.assertCurrent()
  const key = taskKey(context, taskId)
  const operation = core.active.get(key)
  const handoff = core.handoffs.get(key)
  // While a post is only being looked for, the window that the user has is the one they mean.
  const { focus } = (operation?.kind && handoff?.focus ? handoff : operation) ?? handoff ?? {}
  if (!focus || (operation && !isWithin(operation.context, context.scopeId))) {
    publishFail('PUBLISH_WINDOW_UNAVAILABLE', '当前没有可打开的平台窗口')
  }
  if (focus()) return
  // A receipt that was observed in the window may still be on its way.
  if (!operation && handoff?.observation) handoff.focus = undefined
  else core.dropHandoff(key)
  publishFail('PUBLISH_WINDOW_UNAVAILABLE', '平台窗口已关闭，可从平台后台继续处理')
}

/** Whether a window was left at a sign-in whose user has signed in elsewhere since. It would only ask them again. */
export async function isNeedlessSignIn(
  core: ManagerCore,
  context: PublishingContext,
  taskId: string,
): Promise<boolean> {
  const key = taskKey(context, taskId)
  const handoff = core.handoffs.get(key)
  if (core.active.has(key) || !handoff?.login || !handoff.isAtSignIn?.()) return false
  // The record may be that of a retry, which has no login before the service has granted it.
  const { task, savedAt } = handoff.login
  const login = await core.credential(context, task).catch(() => undefined)
  return login !== undefined && login.savedAt !== savedAt
}

/** Reads a record without waiting for a running execution, which holds its chain. */
export async function readTask(
  core: ManagerCore,
  context: PublishingContext,
  taskId: string,
): Promise<HeldTask | undefined> {
  context.assertCurrent()
  let held = await HeldTask.read(core, context, taskId)
  context.assertCurrent()
  if (!held || !awaitsObservedDelivery(held.record) || core.handoffs.get(held.key)?.observation) {
    return held
  }
  const deliver = async (): Promise<void> => {
    held = await HeldTask.read(core, context, taskId)
    if (!held || !awaitsObservedDelivery(held.record)) return
    const { savedAt } = await held.credential()
    if (savedAt === held.record.credentialSavedAt) await syncReceipt(held)
  }
  await core.serial(context, taskId, deliver).catch(() => {})
  context.assertCurrent()
  return held
}

/** The user's stop of one task. Its window stays with them. */
export async function closeTask(
  core: ManagerCore,
  context: PublishingContext,
  taskId: string,
): Promise<HeldTask | undefined> {
  // Outside the chain: a running execution gives that up only once it is stopped.
  const stopped = takeOver(core, context, taskId)
  return core.serial(context, taskId, async () => {
    context.assertCurrent()
    const begunSince = takeOver(core, context, taskId)
    const held = await HeldTask.read(core, context, taskId)
    if (!held) return undefined
    const { phase, receiptFollowup } = held.record
    const isFollowed =
      !stopped && !begunSince && receiptFollowup && receiptFollowup.state !== 'done'
    if (stopped?.kind || isFollowed) await pauseFollowup(held)
    else if (!hasEnded(phase)) await stopAttempt(held)
    return held
  })
}

/** Ends all tasks of one account, and closes the windows that they have left to the user. */
export async function endAccount(
  core: ManagerCore,
  ownerId: string,
  accountId: string,
): Promise<void> {
  const isOfAccount = async (taskId: string): Promise<boolean> => {
    const window = core.handoffs.get(taskKey({ ownerId }, taskId))
    if (window?.login?.task.accountId === accountId) return true
    const record = await core.options.journal.read(ownerId, taskId).catch(() => null)
    return record?.claim?.task.accountId === accountId
  }
  const prefix = taskKey({ ownerId }, '')
  const taskIds = [...new Set([...core.active.keys(), ...core.handoffs.keys()])]
    .filter((key) => key.startsWith(prefix))
    .map((key) => key.slice(prefix.length))
  const end = async (taskId: string): Promise<void> => {
    if (!(await isOfAccount(taskId))) return
    const operation = core.operationOf({ ownerId }, taskId)
    core.forget(operation)
    if (operation) await settleStopped(core, operation)
    await core.closeHandoff(taskKey({ ownerId }, taskId))
  }
  await Promise.all(taskIds.map(end))
}

/** Saves and reports what a forgotten operation has left unfinished. */
export async function settleStopped(
  core: ManagerCore,
  { context, taskId }: TaskOperation,
): Promise<void> {
  await core.serial(context, taskId, async () => {
    const held = await HeldTask.read(core, context, taskId)
    if (!held || !holdsLease(held.record.phase)) return
    await held.save({ phase: interruptedPhase(held.record.phase) })
    await reportFailure(held)
  })
}

/** Whether work belongs to a scope, or to one of its queue's jobs. */
export function isWithin(work: PublishingContext, scopeId: string): boolean {
  return work.scopeId === scopeId || work.parentScopeId === scopeId
}

function awaitsObservedDelivery({ phase, observedReceipt }: PublishingJournalRecord): boolean {
  return phase === 'receipt' && observedReceipt !== undefined
}

function takeOver(core: ManagerCore, context: PublishingContext, taskId: string) {
  const operation = core.ownOperation(context, taskId)
  core.forget(operation, true)
  return operation
}

async function pauseFollowup(held: HeldTask): Promise<void> {
  const { phase, receiptFollowup: followup } = held.record
  // The queue closes every job that has failed, and just those posts must still be looked for.
  if (!followup || held.context.parentScopeId !== undefined) return
  if (phase === 'done' || followup.state === 'paused' || followup.state === 'expired') return
  await held.save({ receiptFollowup: { ...followup, state: 'paused' } })
}

async function stopAttempt(held: HeldTask): Promise<void> {
  const { phase, retryAttempt } = held.record
  if (retryAttempt !== undefined) await held.save({ stopRequested: true })
  if (retryAttempt !== undefined && phase === 'claiming') {
    // The service may have granted the retry: only with its lease can that be given back.
    try {
      await sendRetryClaim(held)
    } catch (error) {
      // A user may always leave. The stop is on the disk, and holds as soon as the service answers.
      if (held.record.retryEnded || isUnanswered(error)) return
      throw error
    }
  }
  await endAttempt(held)
}
