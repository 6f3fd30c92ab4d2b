import type { PublishingQueueOptions } from './publishing-requests.ts'
import type { PublishingTaskSnapshot } from './publishing-snapshot.ts'

/** One automatic post for each account in each of three slots a day, from this day in Beijing on. */
export type DailySchedule = NonNullable<PublishingQueueOptions['dailySchedule']>

/** A task as the queue shows it: without the article under review. */
export type QueueTask = Omit<PublishingTaskSnapshot, 'article' | 'declareAI'>

/** What the latest look at the service's tasks has found. */
export interface QueueScanResult {
  /** These two are empty when there is no such time. */
  checkedAt: string
  nextDueAt: string
  dueCount: number
  /** Due for an account of this computer, on a platform that this client can't publish to. */
  unsupportedCount: number
  /** Waiting for an account of this computer whose binding the service no longer has. */
  unavailableTaskCount: number
  /** The accounts could not be read, so no new task begins. */
  accountCheckPending: boolean
}

/** The hosted queue of the client who is signed in. */
export interface PublishingQueueSnapshot extends QueueScanResult {
  enabled: boolean
  /** "review" for as long as `reviewRequired`, whatever was chosen. */
  mode: PublishingQueueOptions['mode']
  reviewRequired: boolean
  imagePolicy: PublishingQueueOptions['imagePolicy']
  busy: boolean
  /** Stopped, but its work still winds down. */
  stopping: boolean
  activeTask: QueueTask | null
  /** They wait for a person or a platform, while other accounts go on. */
  waitingTasks: QueueTask[]
  lastTask: QueueTask | null
  error: string
  /** Accounts that get no new task, as they have failed twice in the same way. */
  pausedAccountCount: number
  canDailySchedule: true
  dailySchedule: DailySchedule | null
  dailyScheduleMessage: string
}
