import { publishFail } from '../../publishing-error.ts'
import { verifyTitleSnapshot } from '../claim/claim-answer.ts'
import { capabilityFlags } from '../claim/claim-request.ts'
import type { HeldTask } from '../held-task.ts'
import type { TaskRun } from './task-run.ts'

export interface Submission {
  automatic: boolean
  prepared: { title: string } | undefined
}

/**
 * Resolves only when one submission may be made: the intent is on the disk before the service is
 * asked, and its grant is on the disk before anybody clicks. Whatever fails after the first of these
 * writes, the attempt ends as uncertain and never runs again.
 */
export async function crossSubmitBoundary(
  { held, assertRunning }: TaskRun,
  { automatic, prepared }: Submission,
): Promise<void> {
  const takeDailySlot = async (): Promise<void> => {
    assertRunning()
    if (automatic) await held.context.beforeAutomaticSubmit?.(held.claim.task, held.claim.attempt)
  }
  assertRunning()
  assertPreparedTitle(held, prepared)
  await held.unchangedCredential('平台账号授权已变化，已停止提交')
  await takeDailySlot()
  assertRunning()

  if (held.record.phase !== 'executing') await held.save({ phase: 'submit-intent' })
  const row = await held.callLeased('submit', capabilityFlags(held.record))
  if (row?.status !== 'submitting' || row.cancelRequested) {
    publishFail('INVALID_SERVER_RESPONSE', '提交响应无效')
  }
  assertRunning()
  await held.save({ phase: 'executing' })

  // The slot may have ended while the service was asked.
  await takeDailySlot()
  assertRunning()
}

/** A title that the user chose for the platform goes out exactly as it was confirmed. */
export function assertPreparedTitle(held: HeldTask, prepared: Submission['prepared']): void {
  const { article } = held.claim
  if (!article.sourcePublication) return
  verifyTitleSnapshot(held.record)
  if (prepared?.title !== article.title) {
    publishFail('INVALID_SERVER_RESPONSE', '平台准备标题与已确认的最终标题不一致，未继续提交')
  }
}
