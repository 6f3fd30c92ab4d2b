import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isImagePolicy } from '../../contracts/publishing/creation-options.ts'
import { asObject, isTime, numberOr, textOr } from '../../contracts/readers.ts'

export type PublishingMode = 'automatic' | 'review'

/** How a task stands on this computer. */
export type PublishingTaskSnapshot = ReturnType<typeof readTaskSnapshot>

function readTaskSnapshot(task: Record<string, unknown>) {
  const { platformKey, failure } = task
  return {
    taskId: textOr(task.taskId, ''),
    title: textOr(task.title, ''),
    accountName: textOr(task.accountName, ''),
    platformKey: isPlatformKey(platformKey) ? platformKey : ('' as const),
    phase: textOr(task.phase, ''),
    /** The host's own words; after a failure they end in its stage and code. */
    message: textOr(task.message, ''),
    failure: isRecord(failure)
      ? { code: textOr(failure.code, ''), stage: textOr(failure.stage, undefined) }
      : undefined,
    /** Whether a platform window can be brought to the front. */
    canFocus: task.canFocus === true,
    /** The user publishes by hand in a window that the host watches. */
    observingManualReceipt: task.observingManualReceipt === true,
  }
}

/** The host's publishing queue of the signed-in client. */
export type PublishingQueueSnapshot = ReturnType<typeof readQueueSnapshot>

export function readQueueSnapshot(data: unknown) {
  const queue = asObject(data)
  const { mode, imagePolicy, activeTask, waitingTasks, lastTask, dailySchedule } = queue
  return {
    enabled: queue.enabled === true,
    /** Stopped, but a task still winds down. */
    stopping: queue.stopping === true,
    /** These two only where the host tells them. */
    busy: queue.busy === true,
    reviewRequired: typeof queue.reviewRequired === 'boolean' ? queue.reviewRequired : undefined,
    mode: isMode(mode) ? mode : 'review',
    imagePolicy: isImagePolicy(imagePolicy) ? imagePolicy : 'require-images',
    activeTask: isRecord(activeTask) ? readTaskSnapshot(activeTask) : undefined,
    /** Tasks that a platform has in its hands while other accounts go on. */
    waitingTasks: Array.isArray(waitingTasks)
      ? waitingTasks.filter(isRecord).map(readTaskSnapshot)
      : [],
    lastTask: isRecord(lastTask) ? readTaskSnapshot(lastTask) : undefined,
    error: textOr(queue.error, ''),
    dueCount: numberOr(queue.dueCount, 0),
    /** Empty when nothing is planned. */
    nextDueAt: isTime(queue.nextDueAt) ? queue.nextDueAt : '',
    unsupportedCount: numberOr(queue.unsupportedCount, 0),
    unavailableTaskCount: numberOr(queue.unavailableTaskCount, 0),
    accountCheckPending: queue.accountCheckPending === true,
    pausedAccountCount: numberOr(queue.pausedAccountCount, 0),
    /** Whether this host keeps daily limits at all. */
    canDailySchedule: queue.canDailySchedule === true,
    dailySchedule: readDailySchedule(dailySchedule),
    dailyScheduleMessage: textOr(queue.dailyScheduleMessage, ''),
  }
}

/** A few posts a day and account, from a day in Beijing on. */
export interface DailySchedule {
  startDate: string
}

function readDailySchedule(schedule: unknown): DailySchedule | null {
  const startDate = textOr(asObject(schedule).startDate, '')
  return startDate ? { startDate } : null
}

const isMode = oneOf(['automatic', 'review'])
