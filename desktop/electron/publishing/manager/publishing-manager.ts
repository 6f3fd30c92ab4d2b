import type { CredentialSummary } from '#bridge/platform-auth-channel.ts'
import type { PublishingPhase, PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import type { CredentialRecord } from '../../accounts/vault/credential-record.ts'
import type { PublishingJournalRecord } from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { prepareTask } from './claim/prepare-task.ts'
import { approveTask, type Approval } from './execution/approve-task.ts'
import type { PublishingExecutionSlot } from './execution-slot.ts'
import { expireLoginRequiredAccount } from './failure-report.ts'
import { HeldTask } from './held-task.ts'
import type {
  BackgroundVerifier,
  PublishingManagerOptions,
  RecheckCommand,
} from './manager-contract.ts'
import { ManagerCore } from './manager-core.ts'
import { resumeObservedReceipts } from './receipts/manual-observation.ts'
import { syncReceipt } from './receipts/receipt-delivery.ts'
import { recoverReceipt } from './receipts/receipt-recovery.ts'
import { beginRecheck } from './receipts/recheck-admission.ts'
import {
  closeTask,
  endAccount,
  focusTask,
  isNeedlessSignIn,
  isWithin,
  readTask,
  settleStopped,
} from './task-control.ts'
import { failPreflight } from './task-credentials.ts'
import { taskKey } from './task-operation.ts'
import type { TaskRow } from './task-row.ts'
import { taskSnapshot } from './task-snapshot.ts'

type Snapshot = PublishingTaskSnapshot
type LocalAccount = Pick<CredentialSummary, 'platformKey' | 'accountId'>

/** As they were at this revision of the vault. */
interface LocalAccounts {
  ownerId: string
  revision: number
  accounts: readonly LocalAccount[]
}

export interface DetachOptions {
  /** The windows that were left to the user stay known and watched. */
  preserveManual?: boolean
  /** What runs is stopped as by the user, so that its window stays with them. */
  manualTakeover?: boolean
}

/**
 * Takes the service's tasks from claim to receipt on this computer. An attempt that may have reached a
 * platform never runs again, and a receipt that the journal has taken is kept until the service has it.
 */
export class PublishingManager {
  private readonly core: ManagerCore
  private readonly verifiers: BackgroundVerifier[] = []
  private latestAccounts: LocalAccounts | undefined

  constructor(options: PublishingManagerOptions) {
    this.core = new ManagerCore(options)
  }

  // One task

  /** Claims the task and opens its review, or answers how an earlier attempt stands. */
  async prepare(context: PublishingContext, taskId: string): Promise<Snapshot> {
    return taskSnapshot(await prepareTask(this.core, context, taskId, false))
  }

  /** The same for a task that has failed or was cancelled. */
  async retry(context: PublishingContext, taskId: string): Promise<Snapshot> {
    return taskSnapshot(await prepareTask(this.core, context, taskId, true))
  }

  /** Executes a task that this scope has in review. Answers when the execution has ended. */
  async approve(
    context: PublishingContext,
    taskId: string,
    approval: Approval = {},
  ): Promise<Snapshot> {
    return taskSnapshot(await approveTask(this.core, context, taskId, approval))
  }

  /** Null when this computer has no record of the task. */
  async status(context: PublishingContext, taskId: string): Promise<Snapshot | null> {
    const held = await readTask(this.core, context, taskId)
    return held ? taskSnapshot(held) : null
  }

  async focus(context: PublishingContext, taskId: string): Promise<Snapshot | null> {
    if (await isNeedlessSignIn(this.core, context, taskId)) await this.closeWindow(context, taskId)
    focusTask(this.core, context, taskId)
    return this.status(context, taskId)
  }

  async close(context: PublishingContext, taskId: string): Promise<Snapshot | null> {
    const held = await closeTask(this.core, context, taskId)
    return held ? taskSnapshot(held) : null
  }

  /** For a window that has outlived its use. Its draft could be sent beside that of a newer task. */
  closeWindow(context: PublishingContext, taskId: string): Promise<void> {
    return this.core.closeHandoff(taskKey(context, taskId))
  }

  async recoverReceipt(context: PublishingContext, taskId: string): Promise<Snapshot> {
    return taskSnapshot(await recoverReceipt(this.core, context, taskId))
  }

  /** True once admitted. False during an update, and for a follow-up's own look before one. */
  beginRecheck(
    context: PublishingContext,
    taskId: string,
    command: RecheckCommand,
  ): Promise<boolean> {
    return beginRecheck(this.core, context, taskId, command)
  }

  // What the queue and the verifiers look at

  /** Held by whoever sends input to a platform's page, under the task's `taskKey`. */
  get executionSlot(): PublishingExecutionSlot {
    return this.core.slot
  }

  get updateBlocked(): boolean {
    return this.core.updateBlocked
  }

  busy(): boolean {
    return this.core.isBusy
  }

  /** What keeps it busy may take hours, and nobody can hurry it. */
  isHeldUp(): boolean {
    return this.core.isHeldUp
  }

  hasActive(ownerId: string, taskId: string): boolean {
    return this.core.operationOf({ ownerId }, taskId) !== undefined
  }

  /** Until then nobody takes the review for one that a crash has left. */
  keepReview(context: PublishingContext, taskId: string, forMs: number): void {
    this.core.keepReview(context, taskId, forMs)
  }

  keepsReview(ownerId: string, taskId: string): boolean {
    return this.core.keepsReview(ownerId, taskId)
  }

  isRechecking(ownerId: string, taskId: string): boolean {
    return this.core.operationOf({ ownerId }, taskId)?.kind === 'result-recheck'
  }

  /** Whether a look at how the task's post stands is under way, or due and possible. */
  async isSought(context: PublishingContext, row: TaskRow): Promise<boolean> {
    if (this.isRechecking(context.ownerId, row.id)) return true
    const { journal, results } = this.core.options
    const record = await journal.read(context.ownerId, row.id)
    if (!record || !results.canFollowReceipt(record, row, this.core.now())) return false
    // None begins before the account is signed in, and nobody knows when that will be.
    return this.core.credential(context, row).then(
      () => true,
      () => false,
    )
  }

  accountBusy(ownerId: string, accountId: string): boolean {
    return this.core.accountBusy(ownerId, accountId)
  }

  /** The owner's accounts on this computer that the service knows of. */
  async localAccounts(context: PublishingContext): Promise<readonly LocalAccount[]> {
    context.assertCurrent()
    const { ownerId } = context
    const { vault } = this.core.options
    const { revision } = vault
    const latest = this.latestAccounts
    // The queue asks every few seconds, and each time every login would be decrypted.
    if (latest?.ownerId === ownerId && latest.revision === revision) return latest.accounts
    const stored = await vault.list(ownerId, { skipsDamaged: true })
    context.assertCurrent()
    const accounts = stored
      .filter(({ pendingSync }) => !pendingSync)
      .map(({ platformKey, accountId }) => ({ platformKey, accountId }))
    this.latestAccounts = { ownerId, revision, accounts }
    return accounts
  }

  /** The usable login of a task's account. Fails only with a `CredentialPreflightError`. */
  preflightCredentials(
    context: PublishingContext,
    task: { accountId: string; platformKey: string },
  ): Promise<CredentialRecord> {
    return this.core.credential(context, task).catch(failPreflight)
  }

  resumeObservedReceipts(context: PublishingContext): Promise<void> {
    return resumeObservedReceipts(this.core, context)
  }

  // For those who hold a record's chain themselves, through the journal's `serial`

  async save(
    context: PublishingContext,
    record: PublishingJournalRecord,
    phase: PublishingPhase,
  ): Promise<PublishingJournalRecord> {
    const held = new HeldTask(this.core, context, record)
    await held.save({ phase })
    return held.record
  }

  /** Posts to one of the task's routes, in the name of the record's attempt. */
  call(
    context: PublishingContext,
    record: PublishingJournalRecord,
    action: string,
    body: object,
  ): Promise<unknown> {
    return new HeldTask(this.core, context, record).call(action, body)
  }

  /** Delivers the record's receipt, and answers the record as done. */
  async syncReceipt(
    context: PublishingContext,
    record: PublishingJournalRecord,
  ): Promise<PublishingJournalRecord> {
    const held = new HeldTask(this.core, context, record)
    await syncReceipt(held)
    return held.record
  }

  /** Marks the account at the service, if the record's attempt has failed for want of its login. */
  expireAccount(context: PublishingContext, record: PublishingJournalRecord): Promise<void> {
    return expireLoginRequiredAccount(new HeldTask(this.core, context, record))
  }

  // Logins, updates and the end

  /** From now on the verifier is attached, detached, stopped and disposed with the manager. */
  addVerifier(verifier: BackgroundVerifier): void {
    this.verifiers.push(verifier)
  }

  /** Called with every verified call of a login. */
  attach(context: PublishingContext): void {
    if (this.core.isClosed) return
    for (const verifier of this.verifiers) verifier.attach(context)
  }

  /** Ends what a scope has started. The platforms' windows that the user holds stay open. */
  detach(scopeId: string, { preserveManual, manualTakeover }: DetachOptions = {}): void {
    const { core } = this
    for (const verifier of this.verifiers) verifier.detach(scopeId)
    if (!preserveManual) {
      core.options.scenes.detach(scopeId)
      for (const handoff of core.handoffs.values()) {
        if (!isWithin(handoff.context, scopeId)) continue
        // The window stays open, and known to a later attempt: both drafts could be sent.
        handoff.observation?.stop()
        handoff.focus = undefined
        handoff.complete = undefined
      }
    }
    for (const operation of core.active.values()) {
      if (operation.context.scopeId === scopeId) core.forget(operation, manualTakeover)
    }
  }

  /** Stops what uses the account's login, and completes once its windows are closed. */
  endAccount(ownerId: string, accountId: string): Promise<void> {
    return endAccount(this.core, ownerId, accountId)
  }

  /** Refuses new work, and completes when every interrupted task is saved and reported. */
  async stopForUpdate(): Promise<void> {
    const { core } = this
    core.updateBlocked = true
    for (const verifier of this.verifiers) verifier.stop()
    const interrupted = [...core.active.values()]
    this.forgetAll()
    await Promise.all(interrupted.map((operation) => settleStopped(core, operation)))
  }

  /** After an update that did not install. */
  releaseUpdate(): void {
    this.core.updateBlocked = false
  }

  dispose(): void {
    this.core.disposed = true
    for (const verifier of this.verifiers) verifier.dispose()
    this.core.options.scenes.dispose()
    this.forgetAll()
  }

  private forgetAll(): void {
    const { core } = this
    for (const key of core.handoffs.keys()) core.dropHandoff(key)
    for (const operation of core.active.values()) core.forget(operation)
  }
}
