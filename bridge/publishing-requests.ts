import { channelError } from './channel.ts'
import { isPublishId } from './identifiers.ts'
import { PUBLISHING_FAILURES, PUBLISHING_KEYS } from './publishing-channel.ts'
import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'
import { UserFacingError } from './user-facing-error.ts'

const TASK_ACTIONS = [
  'prepare',
  'retry',
  'status',
  'close',
  'focus',
  'recoverReceipt',
  'watchResult',
] as const
const QUEUE_ACTIONS = ['queueStatus', 'queueStop', 'queueFocus'] as const
const LIST_LIMITS = { localTasks: 5000, statuses: 100 }

/** A request on the publishing channel. Its token is checked when the login scope is entered. */
export type PublishingRequest =
  | { action: 'detach' }
  | ({ token: unknown } & (
      | { action: (typeof TASK_ACTIONS)[number]; taskId: string }
      | { action: 'approve'; taskId: string; options?: PublishingQueueOptions }
      | { action: keyof typeof LIST_LIMITS; taskIds: string[] }
      | { action: (typeof QUEUE_ACTIONS)[number] }
      | { action: 'queueStart'; options?: PublishingQueueOptions }
      | { action: 'planning'; options: unknown }
    ))

/** How the queue, or one approval, goes about a task. */
export interface PublishingQueueOptions {
  mode: 'review' | 'automatic'
  imagePolicy: 'require-images' | 'text-only'
  /** Null ends a schedule; without the member the saved one stays. */
  dailySchedule?: { startDate: string } | null
}

export function parsePublishingRequest(value: unknown): PublishingRequest {
  if (!isRecord(value) || !hasOnlyKeys(value, PUBLISHING_KEYS)) {
    throw channelError(PUBLISHING_FAILURES.request)
  }
  const { action, token, taskId, taskIds } = value
  const takesList = action === 'localTasks' || action === 'statuses'
  const takesMode = action === 'queueStart' || action === 'approve'
  const hasOptions = value.options !== undefined
  if (
    (taskIds !== undefined && !takesList) ||
    (hasOptions && !takesMode && action !== 'planning')
  ) {
    throw channelError(PUBLISHING_FAILURES.request)
  }
  const options = takesMode && hasOptions ? publishingQueueOptions(value.options) : undefined
  if (action === 'detach') return { action }

  if (takesList) {
    const list = parseTaskIds(taskIds, LIST_LIMITS[action])
    if (taskId === undefined) return { action, token, taskIds: list }
  } else if (taskId === undefined) {
    if (oneOf(QUEUE_ACTIONS)(action)) return { action, token }
    if (action === 'queueStart') return { action, token, options }
    if (action === 'planning') return { action, token, options: value.options }
  } else if (isPublishId(taskId)) {
    if (oneOf(TASK_ACTIONS)(action)) return { action, token, taskId }
    if (action === 'approve') return { action, token, taskId, options }
    if (action === 'recheckReceipt') throw invalid('结果核验需要已认证的远程指令')
  }
  throw invalid('本机发布操作无效')
}

/** The options with their defaults filled in. */
export function publishingQueueOptions(value: unknown = {}): PublishingQueueOptions {
  const isKnown = isRecord(value) && hasOnlyKeys(value, ['mode', 'imagePolicy', 'dailySchedule'])
  const { mode = 'review', imagePolicy = 'require-images', dailySchedule } = isKnown ? value : {}
  if (
    !isKnown ||
    !oneOf(['review', 'automatic'])(mode) ||
    !oneOf(['require-images', 'text-only'])(imagePolicy)
  ) {
    throw invalid('托管发布设置无效')
  }
  if (dailySchedule === undefined) return { mode, imagePolicy }
  if (dailySchedule === null) return { mode, imagePolicy, dailySchedule }
  const isSchedule = isRecord(dailySchedule) && hasOnlyKeys(dailySchedule, ['startDate'])
  const startDate = isSchedule ? dailySchedule.startDate : undefined
  if (!isCalendarDay(startDate)) throw invalid('早中晚限量开始日期无效')
  if (mode !== 'automatic') throw invalid('早中晚限量需要使用自动发布')
  return { mode, imagePolicy, dailySchedule: { startDate } }
}

function parseTaskIds(value: unknown, limit: number): string[] {
  // Spreading turns the holes of a list, which `every` would pass over, into entries.
  const taskIds: unknown[] | undefined =
    Array.isArray(value) && value.length <= limit ? [...(value as unknown[])] : undefined
  if (!taskIds?.every(isPublishId)) throw invalid('本机任务列表无效')
  return taskIds
}

export function isCalendarDay(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/u.test(value)) return false
  const day = new Date(value)
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(value)
}

function invalid(message: string): UserFacingError {
  return new UserFacingError('INVALID_REQUEST', message)
}
