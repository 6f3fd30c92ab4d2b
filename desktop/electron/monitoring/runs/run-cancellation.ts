import { engineFail } from '../../engines/engine-failure.ts'
import { codeOf, messageOf } from '../failures.ts'
import { loadJobs } from '../monitor-context.ts'
import type { RunEntry } from './run-entry.ts'
import { claim, isClaimed, postToRun } from './run-lease.ts'
import { INTERRUPTED_MESSAGE, wasForestalled, type RunRecord } from './run-record.ts'

/** Answers that were obtained are never dropped silently: only a forced stop gives them up. */
export function releaseReceipt(record: RunRecord, force: boolean): void {
  if (!record.receipt) return
  if (!force) engineFail('MONITOR_RECEIPT_PENDING', '回答已保存，请重试回传以确认结算结果')
  delete record.receipt
  record.message = '已强制停止，待回传结果已放弃'
}

/** Stops a run that isn't executing. If the service can't be told, its next start tells it. */
export async function cancelIdleRun(entry: RunEntry): Promise<void> {
  await entry.persist({ phase: 'cancel-intent' })
  try {
    await cancelCloud(entry)
  } catch (error) {
    // Another computer was first with it: nothing is left to stop here.
    if (wasForestalled(entry.record)) return
    await entry.persist({ message: messageOf(error, INTERRUPTED_MESSAGE) })
    throw error
  }
}

export async function cancelCloud(entry: RunEntry): Promise<void> {
  const { context } = entry
  context.assertCurrent()
  const record = isClaimed(entry.record) ? entry.record : await claim(entry)
  try {
    await postToRun(context, record, 'cancel')
  } catch (error) {
    if (codeOf(error) !== 'MONITOR_RUN_ENDED') throw error
    // It may be this very stop that ended the run, and only its answer was lost.
    const job = (await loadJobs(context)).find(({ id }) => id === record.jobId)
    if (job?.runId !== record.run.id || job.status !== 'cancelled') throw error
  }
  context.assertCurrent()
  await entry.persist({ phase: 'cancelled', message: '任务已停止', engine: '' })
}
