import { DELIVERY_CONFLICTS, type DeliveryConflict } from '#bridge/publishing-snapshot.ts'
import { oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import {
  holdsLease,
  interruptedPhase,
  owedFailure,
  type Claim,
  type FailureDelivery,
  type PublishingJournalRecord,
} from '../../journal/journal-record.ts'
import type { PublishingJournal } from '../../journal/publishing-journal.ts'
import { failureCodeOf } from '../../manager/failure-diagnostics.ts'
import type { PublishingManager } from '../../manager/publishing-manager.ts'
import {
  isInterruptedRequeue,
  isSettledByHand,
  matchesClaim,
  type TaskRow,
} from '../../manager/task-row.ts'
import type { PublishingContext } from '../../publishing-context.ts'

export interface OutcomeDelivery {
  manager: Pick<PublishingManager, 'save' | 'call' | 'syncReceipt' | 'expireAccount'>
  journal: Pick<PublishingJournal, 'read'>
  context: PublishingContext
  row: TaskRow
  isCurrent: () => boolean
}

type ClaimedRecord = PublishingJournalRecord & { claim: Claim }

const isConflict = oneOf(DELIVERY_CONFLICTS)
const isFailed = oneOf(['stopped', 'uncertain'])

/**
 * Brings what a record knows to the service, and never over what has happened there since. The caller
 * holds the record's chain, and no operation runs for the task. True when nothing was owed.
 */
export async function deliverOutcome(delivery: OutcomeDelivery): Promise<boolean> {
  const { journal, context, row, isCurrent } = delivery
  const record = await journal.read(context.ownerId, row.id)
  if (!isCurrent()) return false
  if (!record || !isOpen(record)) return true
  const { phase, claim, receipt, failureDelivery } = record

  if (!matchesClaim(row, claim) || isSettledByHand(row)) {
    const hasOutcome =
      phase === 'receipt' || isFailed(phase) || failureDelivery?.state === 'pending'
    if (!hasOutcome) return true
    await markConflict(delivery, record, 'PUBLISH_STATE_CONFLICT')
  } else if (phase === 'receipt') {
    await deliverReceipt(delivery, record)
  } else if (holdsLease(phase)) {
    const ended = { ...record, phase: interruptedPhase(phase) }
    await deliverFailure(delivery, ended, await saveOwed(delivery, ended))
  } else if (isFailed(phase) && !receipt && failureDelivery?.state !== 'delivered') {
    await deliverFailure(delivery, record, failureDelivery ?? (await saveOwed(delivery, record)))
  } else {
    return true
  }
  return false
}

function isOpen(record: PublishingJournalRecord): record is ClaimedRecord {
  const { claim, originalTaskId, terminalDeliveryConflict, phase } = record
  return claim !== undefined && !originalTaskId && !terminalDeliveryConflict && phase !== 'done'
}

/** The record keeps its receipt or failure, but nothing of it is sent any more. */
async function markConflict(
  { manager, context }: OutcomeDelivery,
  record: PublishingJournalRecord,
  terminalDeliveryConflict: DeliveryConflict,
): Promise<void> {
  await manager.save(context, { ...record, terminalDeliveryConflict }, record.phase)
}

async function deliverReceipt(delivery: OutcomeDelivery, record: ClaimedRecord): Promise<void> {
  const { manager, journal, context, isCurrent } = delivery
  try {
    await manager.syncReceipt(context, record)
  } catch (error) {
    const code = failureCodeOf(error)
    if (!isConflict(code)) throw error
    // The delivery may have changed the record before it failed.
    const latest = await journal.read(context.ownerId, record.taskId)
    if (isCurrent() && latest?.claim?.attempt === record.claim.attempt) {
      await markConflict(delivery, latest, code)
    }
  }
}

async function saveOwed(
  { manager, context }: OutcomeDelivery,
  record: ClaimedRecord,
): Promise<FailureDelivery> {
  const failureDelivery = owedFailure(record.phase)
  await manager.save(context, { ...record, failureDelivery }, record.phase)
  return failureDelivery
}

async function deliverFailure(
  delivery: OutcomeDelivery,
  record: ClaimedRecord,
  owed: FailureDelivery,
): Promise<void> {
  const { manager, context, row, isCurrent } = delivery
  if (record.receipt || !isCurrent()) return
  if (hasMovedOn(row)) {
    return markConflict(delivery, { ...record, failureDelivery: owed }, 'PUBLISH_STATE_CONFLICT')
  }
  let reply: unknown
  try {
    reply = await sendReport(delivery, record, owed)
  } catch (error) {
    // The row may only have been out of date: the next pass has a fresh one.
    if (isConflict(failureCodeOf(error))) return
    throw error
  }
  if (!isCurrent()) return
  const { id, attempt, status } = membersOf(reply)
  const hasEnded = status === 'failed' || status === 'uncertain'
  if (id !== row.id || attempt !== record.claim.attempt || !hasEnded) {
    throw new Error('the service has not acknowledged the failure')
  }
  const failureDelivery: FailureDelivery = { ...owed, state: 'delivered' }
  await manager.save(context, { ...record, failureDelivery }, record.phase)
  await manager.expireAccount(context, record)
}

function hasMovedOn(row: TaskRow): boolean {
  if (row.status === 'queued') return !isInterruptedRequeue(row)
  return row.status === 'published' || row.status === 'cancelled'
}

async function sendReport(
  { manager, context, row, isCurrent }: OutcomeDelivery,
  record: ClaimedRecord,
  { reason, outcome }: FailureDelivery,
): Promise<unknown> {
  const { claim, failure } = record
  const { attempt, leaseToken } = claim
  const report = { attempt, leaseToken, reason, expectedUpdatedAt: row.updatedAt, outcome }
  try {
    return await manager.call(context, record, 'fail', { ...report, ...failure })
  } catch (error) {
    // An older service knows neither code nor stage.
    if (!failure || failureCodeOf(error) !== 'INVALID_PUBLISH_REQUEST' || !isCurrent()) throw error
    return manager.call(context, record, 'fail', report)
  }
}
