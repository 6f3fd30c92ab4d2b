import type { MonitorQueueSnapshot } from '#bridge/monitor-snapshots.ts'
import type { MonitorManager } from '../runs/monitor-manager.ts'
import { isOpen } from '../runs/run-record.ts'
import { unlessDamaged } from '../runs/run-records.ts'
import { unfinishedJobs, type BatchJob, type JobEnd } from './batch-record.ts'
import type { QueueState } from './queue-state.ts'

export async function queueSnapshot(
  manager: Pick<MonitorManager, 'status'>,
  state: QueueState,
): Promise<MonitorQueueSnapshot> {
  const watchedId = state.record?.activeJobId
  const watched = watchedId
    ? await unlessDamaged(manager.status(state.context, watchedId), null)
    : null
  // The batch goes on while its run is read.
  const { record } = state
  const {
    jobs = [],
    finished = [],
    activeJobId = '',
    deferredJobs = 0,
    message = '',
  } = record ?? {}
  const run = activeJobId === watchedId ? watched : null
  const open = record ? unfinishedJobs(record) : []
  const total = answersOf(jobs)
  const answered = open.some(({ id }) => id === activeJobId) ? (run?.results.length ?? 0) : 0
  const ended = (...ends: JobEnd['status'][]) =>
    finished.filter(({ status }) => ends.includes(status)).length
  const deferral = `；本次另有 ${deferredJobs} 条待办未纳入，请在本批结束后再次启动队列。`
  return {
    phase: record?.phase ?? 'idle',
    busy: state.isWorking,
    stopping: state.stopping,
    selectionLocked: isOpen(run),
    ...(record?.selectionVersion === 1 && {
      selectionVersion: 1,
      selectedEngines: record.selectedEngines,
    }),
    total,
    completed: Math.min(total, total - answersOf(open) + answered),
    totalTasks: jobs.length,
    completedTasks: finished.length,
    failedTasks: ended('failed'),
    skippedTasks: ended('skipped', 'cancelled'),
    activeJobId,
    activeEngine: run?.engine ?? '',
    canFocus: run?.canFocus ?? false,
    message: deferredJobs > 0 ? message + deferral : message,
    error: record?.error ?? '',
    updatedAt: record?.updatedAt ?? '',
  }
}

function answersOf(jobs: BatchJob[]): number {
  return jobs.reduce((sum, { engines }) => sum + engines.length, 0)
}
