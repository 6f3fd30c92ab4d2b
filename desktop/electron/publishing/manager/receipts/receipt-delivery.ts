import { oneOf } from '#bridge/shapes.ts'
import type { Receipt } from '../../adapter-contract.ts'
import { publishFail } from '../../publishing-error.ts'
import { verifyTitleSnapshot } from '../claim/claim-answer.ts'
import { failureCodeOf } from '../failure-diagnostics.ts'
import type { HeldTask } from '../held-task.ts'
import { findTaskRow, isSettledByHand, matchesClaim } from '../task-row.ts'
import { parseReceipt } from './receipt-rule.ts'

const isFinalRefusal = oneOf([
  'PUBLISH_STATE_CONFLICT',
  'PUBLISH_LEASE_ENDED',
  'PUBLISH_RESULT_UNCERTAIN',
  'TASK_NOT_FOUND',
])
const takesObservedReceipt = oneOf(['running', 'failed', 'submitting', 'uncertain'])

/** Brings a saved receipt to the service. Until that has accepted it, the record keeps it. */
export async function syncReceipt(held: HeldTask): Promise<void> {
  const { record } = held
  verifyTitleSnapshot(record)
  const receipt = parseReceipt(record.receipt, held.claim.article)
  if (record.recheckedReceipt) {
    const { savedAt } = await held.readingCredential()
    if (savedAt !== record.recheckedCredentialSavedAt) {
      // Only another look, with the new login, can bring it to its end.
      await held.save({ phase: 'uncertain' })
      publishFail('CREDENTIAL_CHANGED', '平台账号授权已变化，自动同步已停止')
    }
  }
  const row = await (record.observedReceipt ? sendObserved(held, receipt) : send(held, receipt))
  const isAccepted =
    row?.status === 'published' &&
    row.publishedUrl === receipt.url &&
    row.verification === 'client-reported'
  if (!isAccepted) publishFail('INVALID_SERVER_RESPONSE', '结果同步响应无效，请重试同步')
  held.context.assertCurrent()
  await held.save({ phase: 'done' })
  await tellWindow(held, receipt)
}

/** Once, as its user may be writing another post there by the next look at this one. */
export async function tellWindow({ core, key }: HeldTask, receipt: Receipt): Promise<void> {
  const handoff = core.handoffs.get(key)
  const complete = handoff?.complete
  if (!complete) return
  handoff.complete = undefined
  try {
    await complete(receipt)
  } catch {
    // The user may have closed it long ago.
  }
}

async function send(held: HeldTask, receipt: object) {
  const { recheckedReceipt } = held.record
  try {
    return await held.callLeased('complete', { ...receipt, ...recheckedReceipt })
  } catch (error) {
    const isRefused = recheckedReceipt && isFinalRefusal(failureCodeOf(error))
    if (isRefused) await held.save({ phase: 'uncertain' })
    throw error
  }
}

/** The service takes a post that was sent by hand only for the state of the task that we name. */
async function sendObserved(held: HeldTask, receipt: object) {
  const sendNow = () =>
    held.callLeased('observed-complete', { ...receipt, ...held.record.observedReceipt })
  if (!held.record.observedReceipt?.expectedUpdatedAt) await saveTaskVersion(held)
  try {
    return await sendNow()
  } catch (error) {
    const isOutdated =
      failureCodeOf(error) === 'PUBLISH_STATE_CONFLICT' && (await saveTaskVersion(held))
    if (!isOutdated) throw error
    return sendNow()
  }
}

/** False when the record already names the task's present state. */
async function saveTaskVersion(held: HeldTask): Promise<boolean> {
  const { taskId, observedReceipt } = held.record
  const row = await findTaskRow(held.context, taskId)
  const isOpen = row && takesObservedReceipt(row.status) && !isSettledByHand(row)
  if (!isOpen || !matchesClaim(row, held.claim)) {
    publishFail('PUBLISH_STATE_CONFLICT', '任务已另行处理，未覆盖现有结果')
  }
  if (row.updatedAt === observedReceipt?.expectedUpdatedAt) return false
  const versioned = { ...observedReceipt, expectedUpdatedAt: row.updatedAt }
  await held.save({ phase: 'receipt', observedReceipt: versioned })
  return true
}
