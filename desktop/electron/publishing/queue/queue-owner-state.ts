import type { QueueScanResult, QueueTask } from '#bridge/publishing-queue.ts'
import { publishingQueueOptions, type PublishingQueueOptions } from '#bridge/publishing-requests.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'
import { RepeatedRequest } from '../repeated-request.ts'
import type { QueueServices } from './queue-contract.ts'
import { QueueSetbacks } from './queue-setbacks.ts'
import { QuietRecords } from '../manager/quiet-records.ts'

/** One task in the queue's hands. Its scope is its own, so that it can be ended alone. */
export interface QueueJob {
  readonly taskId: string
  readonly scopeId: string
}

/** What holds a queue back from outside. */
export interface QueueHolds {
  isUpdating: () => boolean
  hasSingleTask: () => boolean
}

/** The queue of one login. Nothing in here outlives it. */
export class QueueOwnerState {
  readonly services: QueueServices
  readonly context: PublishingContext
  readonly holds: QueueHolds

  /** The one reading of the saved preferences. It never fails. */
  ready: Promise<void> = Promise.resolve()
  /** They were read or written successfully. */
  settingsKnown = false
  enabled = false
  options = publishingQueueOptions()
  reviewRequired: boolean
  detached = false
  /** Work belongs to the revision in which it began, and ends with it. */
  revision = 0
  /** How often the queue was told to stop. */
  halts = 0

  cancelTimer: (() => void) | undefined
  flight: Promise<void> | undefined
  job: QueueJob | undefined
  /** Jobs that wait for a person or a platform, and have let the queue go on. */
  readonly background = new Set<QueueJob>()

  /** Ticks that have failed in a row. */
  failures = 0
  error = ''
  /** Why the latest scan passed something over. */
  scanError = ''
  executionBlock = ''
  dailyScheduleMessage = ''
  lastTask: QueueTask | null = null
  scan: QueueScanResult = {
    checkedAt: '',
    nextDueAt: '',
    dueCount: 0,
    unsupportedCount: 0,
    unavailableTaskCount: 0,
    accountCheckPending: false,
  }
  setbacks = new QueueSetbacks()
  readonly quiet: QuietRecords
  readonly taskScan = new RepeatedRequest((reply) => reply)
  /** The attempts whose receipt the queue has tried to read back. It tries once. */
  readonly receiptReads = new Set<string>()
  /** The tasks whose receipt the service has turned down, by id, each as it stood when last seen. */
  readonly turnedDown = new Map<string, string>()

  constructor(services: QueueServices, context: PublishingContext, holds: QueueHolds) {
    this.services = services
    this.context = context
    this.holds = holds
    this.reviewRequired = context.reviewRequired
    this.quiet = new QuietRecords(services.journal)
  }

  /** The chosen mode stays saved while the user's account overrides it. */
  get effectiveMode(): PublishingQueueOptions['mode'] {
    return this.reviewRequired ? 'review' : this.options.mode
  }

  get isWorking(): boolean {
    return this.flight !== undefined || this.background.size > 0
  }

  get jobs(): QueueJob[] {
    return this.job ? [this.job, ...this.background] : [...this.background]
  }

  /** Follows every wait. */
  assertValid(): void {
    this.context.assertCurrent()
    if (this.holds.isUpdating()) failUpdating()
    if (this.detached) publishFail('SESSION_CHANGED', '本机队列的登录已结束')
  }

  /** The login speaking for one of its jobs. Unlike the job's own context it outlasts a stop. */
  contextFor({ scopeId }: QueueJob): PublishingContext {
    return { ...this.context, scopeId, parentScopeId: this.context.scopeId }
  }

  halt(): void {
    this.enabled = false
    this.revision += 1
    this.halts += 1
    this.disarm()
  }

  disarm(): void {
    this.cancelTimer?.()
    this.cancelTimer = undefined
  }

  /** The login has ended. The saved opt-in stays, so that the owner's next login goes on. */
  detach(): void {
    this.detached = true
    this.halt()
    for (const { scopeId } of this.jobs) this.services.manager.detach(scopeId)
  }

  async load(): Promise<void> {
    try {
      const { enabled, ...options } = await this.services.preferences.settings(this.context.ownerId)
      // Also when the queue was halted meanwhile: an update is about to save them again.
      this.options = options
      this.settingsKnown = true
      this.enabled = enabled && this.halts === 0
    } catch (error) {
      this.error = errorText(error)
    }
  }

  async save(enabled: boolean, options: PublishingQueueOptions | undefined): Promise<void> {
    try {
      await this.services.preferences.write(this.context.ownerId, enabled, options)
      this.settingsKnown = true
    } catch (error) {
      this.error = errorText(error)
      throw error
    }
  }
}

export function errorText(error: unknown): string {
  return error instanceof UserFacingError ? error.message : '本机队列执行中断，请查看发布记录后处理'
}

export function failUpdating(): never {
  publishFail('UPDATE_INSTALLING', '客户端正在更新，发布队列已暂停')
}
