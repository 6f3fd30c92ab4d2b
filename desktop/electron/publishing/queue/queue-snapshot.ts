/** How a queue shows itself to the console and to the service. */
import type { DailySchedule, PublishingQueueSnapshot, QueueTask } from '#bridge/publishing-queue.ts'
import type { PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import type { QueueJob, QueueOwnerState } from './queue-owner-state.ts'

export interface PublishingQueueHealth extends Pick<
  PublishingQueueSnapshot,
  'enabled' | 'mode' | 'busy'
> {
  waitingCount: number
  activeTaskId?: string
  lastTaskId?: string
  dailySchedule?: DailySchedule
}

export async function queueSnapshot(state: QueueOwnerState): Promise<PublishingQueueSnapshot> {
  const { job, context, services } = state
  const activeTask = job ? projection(await services.manager.status(context, job.taskId)) : null
  if (!job) await refreshLastTask(state)
  state.assertValid()
  // The job that was active a moment ago is shown once, also when it has yielded since.
  const waitingJobs = [...state.background].filter((waiting) => waiting !== job)
  const waitingTasks = await Promise.all(waitingJobs.map((waiting) => findJobTask(state, waiting)))
  state.assertValid()
  return {
    enabled: state.enabled,
    mode: state.effectiveMode,
    reviewRequired: state.reviewRequired,
    imagePolicy: state.options.imagePolicy,
    busy: isBusy(state),
    stopping: !state.enabled && state.isWorking,
    activeTask,
    waitingTasks: waitingTasks.filter((task) => task !== null),
    lastTask: state.lastTask,
    error: state.error,
    ...state.scan,
    pausedAccountCount: state.setbacks.pausedAccountCount,
    canDailySchedule: true,
    dailySchedule: state.options.dailySchedule ?? null,
    dailyScheduleMessage: state.dailyScheduleMessage,
  }
}

export function queueHealth(state: QueueOwnerState): PublishingQueueHealth {
  const { job, lastTask } = state
  const { dailySchedule } = state.options
  return {
    enabled: state.enabled,
    mode: state.effectiveMode,
    busy: isBusy(state),
    waitingCount: state.background.size,
    ...(job && { activeTaskId: job.taskId }),
    ...(lastTask && { lastTaskId: lastTask.taskId }),
    ...(dailySchedule && { dailySchedule }),
  }
}

export function projection(snapshot: PublishingTaskSnapshot | null): QueueTask | null {
  if (!snapshot) return null
  const { article: _article, declareAI: _declareAI, ...task } = snapshot
  return task
}

/** Null also when the record can't be read. */
export function findJobTask(
  { services, context }: QueueOwnerState,
  { taskId }: Pick<QueueJob, 'taskId'>,
): Promise<QueueTask | null> {
  return services.manager.status(context, taskId).then(projection, () => null)
}

function isBusy({ job, holds }: QueueOwnerState): boolean {
  return job !== undefined || holds.hasSingleTask()
}

/** A task that failed may have been published by hand, or verified, since. */
async function refreshLastTask(state: QueueOwnerState): Promise<void> {
  const kept = state.lastTask
  const fresh = kept && (await findJobTask(state, kept))
  if (!fresh || state.lastTask !== kept) return
  if (fresh.phase === 'done' && kept.phase !== 'done') state.error = state.scanError
  state.lastTask = fresh
}
