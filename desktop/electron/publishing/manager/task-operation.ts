import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import type { ActivityWatchdog } from '../../core/activity-watchdog.ts'
import { every } from '../../core/timers.ts'
import type { Receipt } from '../adapter-contract.ts'
import type { Claim } from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishError, type FailureDetails } from '../publishing-error.ts'

/** What this computer is doing with a task: reviewing and executing it, or reading its result. */
export class TaskOperation {
  readonly context: PublishingContext
  readonly taskId: string
  /** Absent for review and execution; the two kinds only read. */
  readonly kind: 'result-recheck' | 'receipt-recovery' | undefined
  /** Aborting it stops everything that the operation has started. */
  controller = new AbortController()
  /** When the last request was sent that the service has taken under the task's lease. */
  leasedAt = 0
  stage: PublishingStage | undefined
  /** Set while a person or the platform is waited for. */
  waitingSince: string | undefined
  /** Shows the operation's window; false when that is gone. */
  focus: (() => boolean) | undefined
  inspect: (() => FailureDetails) | undefined
  watchdog: ActivityWatchdog | undefined
  private stopTimer: (() => void) | undefined

  constructor(context: PublishingContext, taskId: string, kind?: TaskOperation['kind']) {
    this.context = context
    this.taskId = taskId
    this.kind = kind
  }

  get key(): string {
    return taskKey(this.context, this.taskId)
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Replaces the periodic work. A tick is left out while the last one runs; failures are dropped. */
  repeat(periodMs: number, work: () => Promise<unknown>): void {
    this.stopTimer?.()
    let isRunning = false
    this.stopTimer = every(periodMs, () => {
      if (isRunning) return
      isRunning = true
      void work()
        .catch(() => {})
        .finally(() => (isRunning = false))
    })
  }

  /** With `manualTakeover` the adapter leaves its window to the user. */
  stop(manualTakeover: boolean): void {
    this.stopTimer?.()
    this.watchdog?.close()
    this.controller.abort(Object.assign(executionStopped(), manualTakeover && { manualTakeover }))
  }
}

/** A platform's window that was left to the user after a failed execution. */
export interface WindowHandoff {
  context: PublishingContext
  attempt?: number
  focus?: () => boolean
  /** Tells the user in the window that the post has been proved. */
  complete?: (receipt: Receipt) => unknown
  retire?: () => unknown
  isAtSignIn?: () => boolean
  /** The account, and the generation of its login, that the window was opened with. */
  login?: { task: Claim['task']; savedAt: string | undefined }
  /** Present while the window is watched for a post that the user sends by hand. */
  observation?: { stop(): void }
}

export function taskKey({ ownerId }: { ownerId: string }, id: string): string {
  return `${ownerId}/${id}`
}

export function executionStopped(): Error {
  return publishError('EXECUTION_STOPPED', '本机执行已停止，请核对结果')
}
