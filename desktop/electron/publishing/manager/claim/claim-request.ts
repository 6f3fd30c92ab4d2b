import { randomUUID } from 'node:crypto'
import { oneOf } from '#bridge/shapes.ts'
import type { ProtocolFlags, PublishingJournalRecord } from '../../journal/journal-record.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { failureCodeOf } from '../failure-diagnostics.ts'
import { HeldTask } from '../held-task.ts'
import type { ManagerCore } from '../manager-core.ts'
import type { TaskRow } from '../task-row.ts'
import { parseClaim } from './claim-answer.ts'

type TaskHints = Partial<
  Pick<
    TaskRow,
    'platformKey' | 'imagePolicy' | 'publicationProtocol' | 'douyinMusic' | 'douyinMediaKind'
  >
>

const endsRetry = oneOf([
  'PUBLISH_LEASE_ENDED',
  'PUBLISH_STATE_CONFLICT',
  'PUBLISH_RESULT_UNCERTAIN',
])

/** Saves a new attempt with its nonce, before the service hears of it. */
export async function beginAttempt(
  core: ManagerCore,
  context: PublishingContext,
  row: TaskRow,
  retryAttempt?: number,
): Promise<HeldTask> {
  const isObservable = core.adapterOf(row.platformKey)?.manualReceiptObservation === true
  const held = new HeldTask(core, context, {
    version: 1,
    ownerId: context.ownerId,
    taskId: row.id,
    deviceId: randomUUID(),
    requestId: randomUUID(),
    phase: 'claiming',
    updatedAt: core.timestamp(),
    retryAttempt,
    ...neededProtocols(row),
    ...(isObservable && { manualReceiptProtocol: 1 }),
  })
  await held.save()
  return held
}

/** Claims with the record's nonce. However often it is sent, the service grants one attempt for it. */
export async function sendClaim(held: HeldTask): Promise<void> {
  accept(held, await held.call('claim', claimBody(held.record)))
}

/** The same for an explicit retry. When the service refuses it for good, the record says so. */
export async function sendRetryClaim(held: HeldTask): Promise<void> {
  const body = { ...claimBody(held.record), expectedAttempt: held.record.retryAttempt }
  const answer = await held.call('retry-and-claim', body).catch(async (error: unknown) => {
    if (endsRetry(failureCodeOf(error))) await held.save({ phase: 'stopped', retryEnded: true })
    throw error
  })
  accept(held, answer)
}

/** Tells the service which members of the task this client has understood. */
export function capabilityFlags(record: PublishingJournalRecord): ProtocolFlags {
  const { imagePolicyProtocol, publicationProtocol, sohuDeclarationProtocol } = record
  const { douyinMusicProtocol, douyinVideoProtocol, claim } = record
  return {
    imagePolicyProtocol,
    publicationProtocol,
    sohuDeclarationProtocol,
    douyinMusicProtocol,
    douyinVideoProtocol,
    // A claimed task repeats all that its article carries.
    ...neededProtocols(claim?.task ?? {}),
  }
}

function claimBody(record: PublishingJournalRecord) {
  const { requestId, manualReceiptProtocol } = record
  return { requestId, ...capabilityFlags(record), manualReceiptProtocol }
}

function accept(held: HeldTask, answer: unknown): void {
  held.amend({ claim: parseClaim(answer, held.record, held.core.options.claimReaders) })
}

function neededProtocols(task: TaskHints): ProtocolFlags {
  const isDouyin = task.platformKey === 'douyin'
  return {
    ...(Boolean(task.imagePolicy) && { imagePolicyProtocol: 1 }),
    ...(task.publicationProtocol === 1 && { publicationProtocol: 1 }),
    ...(task.platformKey === 'sohu' && { sohuDeclarationProtocol: 1 }),
    ...((isDouyin || Boolean(task.douyinMusic)) && { douyinMusicProtocol: 1 }),
    ...((isDouyin || task.douyinMediaKind === 'video') && { douyinVideoProtocol: 1 }),
  }
}
