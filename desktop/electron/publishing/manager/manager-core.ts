import type { CredentialRecord } from '../../accounts/vault/credential-record.ts'
import type { PublishingAdapter } from '../adapter-contract.ts'
import type { PublishingJournalRecord, ReceiptCheckpoint } from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'
import { PublishingExecutionSlot } from './execution-slot.ts'
import type { PublishingManagerOptions } from './manager-contract.ts'
import { credentialForTask } from './task-credentials.ts'
import { taskKey, type TaskOperation, type WindowHandoff } from './task-operation.ts'

/** By then most platforms have shown the post that a task waits for. */
const LONG_WAIT_MS = 60_000

/** What the steps of the manager share: its collaborators, and who is doing what at present. */
export class ManagerCore {
  readonly options: PublishingManagerOptions
  readonly now: () => number
  readonly heartbeatMs: number
  readonly repeatMs: number
  readonly slot = new PublishingExecutionSlot()
  /** These two by `taskKey`. */
  readonly active = new Map<string, TaskOperation>()
  readonly handoffs = new Map<string, WindowHandoff>()
  private readonly executingAccounts = new Set<string>()
  private readonly keptReviews = new Map<string, number>()
  updateBlocked = false
  disposed = false

  constructor(options: PublishingManagerOptions) {
    this.options = options
    this.now = options.now ?? Date.now
    this.heartbeatMs = options.heartbeatMs ?? 15_000
    this.repeatMs = options.repeatMs ?? 3000
  }

  /** Nothing may begin: the host is quitting, or about to. */
  get isClosed(): boolean {
    return this.disposed || this.updateBlocked
  }

  get isBusy(): boolean {
    return this.active.size > 0 || this.executingAccounts.size > 0
  }

  /** A task waits for a person or its platform, and may go on doing so for hours. */
  get isHeldUp(): boolean {
    const longAgo = this.now() - LONG_WAIT_MS
    return [...this.active.values()].some(
      // Those that only look for a post are short, but follow one upon the other.
      ({ kind, waitingSince = '' }) => !kind && Date.parse(waitingSince) < longAgo,
    )
  }

  timestamp(delayMs = 0): string {
    return new Date(this.now() + delayMs).toISOString()
  }

  assertNotUpdating(message = '客户端正在更新，发布已暂停'): void {
    if (this.updateBlocked) publishFail('UPDATE_INSTALLING', message)
  }

  /** All that reads, decides and writes a record runs in here. Nothing inside may enter again. */
  serial<T>(context: PublishingContext, taskId: string, work: () => Promise<T>): Promise<T> {
    return this.options.journal.serial(context.ownerId, taskId, work)
  }

  adapterOf(platformKey: string | undefined): PublishingAdapter<{ title: string }> | undefined {
    return Object.entries(this.options.adapters).find(([key]) => key === platformKey)?.[1]
  }

  checkpointOf(record: PublishingJournalRecord): ReceiptCheckpoint | undefined {
    const { receiptCheckpoint } = record
    if (!receiptCheckpoint) return undefined
    return this.options.results.readReceiptCheckpoint(receiptCheckpoint, record) ?? undefined
  }

  credential(
    context: PublishingContext,
    task: { accountId: string; platformKey: string },
  ): Promise<CredentialRecord> {
    return credentialForTask(this.options.vault, context, task, this.now)
  }

  operationOf(context: { ownerId: string }, taskId: string): TaskOperation | undefined {
    return this.active.get(taskKey(context, taskId))
  }

  /** Refuses a task that another window or job is working on. */
  ownOperation(context: PublishingContext, taskId: string): TaskOperation | undefined {
    const operation = this.operationOf(context, taskId)
    if (operation && operation.context.scopeId !== context.scopeId) {
      publishFail('REVIEW_IN_USE', '此任务已在另一个本机窗口审核')
    }
    return operation
  }

  /** Whether the operation is still the one of its task. */
  holds(operation: TaskOperation): boolean {
    return this.active.get(operation.key) === operation
  }

  /** Stops an operation. One that has been replaced meanwhile leaves its successor alone. */
  forget(operation: TaskOperation | undefined, manualTakeover = false): void {
    if (!operation || !this.holds(operation)) return
    this.active.delete(operation.key)
    operation.stop(manualTakeover)
    this.slot.release(operation.key)
  }

  accountBusy(ownerId: string, accountId: string): boolean {
    return this.executingAccounts.has(taskKey({ ownerId }, accountId))
  }

  /** One platform account does one thing at a time. Answers the function that frees it. */
  reserveAccount(context: PublishingContext, accountId: string, busyMessage: string): () => void {
    const key = taskKey(context, accountId)
    if (this.executingAccounts.has(key)) publishFail('ACCOUNT_BUSY', busyMessage)
    this.executingAccounts.add(key)
    return () => void this.executingAccounts.delete(key)
  }

  /** The queue has let go of this review, and will take it up again. */
  keepReview(context: PublishingContext, taskId: string, forMs: number): void {
    this.keptReviews.set(taskKey(context, taskId), this.now() + forMs)
  }

  keepsReview(ownerId: string, taskId: string): boolean {
    return (this.keptReviews.get(taskKey({ ownerId }, taskId)) ?? 0) > this.now()
  }

  /** Closes the window that a task has left to the user. */
  async closeHandoff(key: string): Promise<void> {
    const handoff = this.handoffs.get(key)
    handoff?.observation?.stop()
    await handoff?.retire?.()
    if (this.handoffs.get(key) === handoff) this.dropHandoff(key)
  }

  /** Forgets a retained window, which itself stays open. */
  dropHandoff(key: string): void {
    this.handoffs.get(key)?.observation?.stop()
    this.handoffs.delete(key)
  }

  /** Whatever becomes of a diagnostic, it changes nothing about a task. */
  tell(event: Record<string, unknown>): void {
    try {
      this.options.onDiagnostic(event)
    } catch {
      // There is nobody left to tell.
    }
  }
}
