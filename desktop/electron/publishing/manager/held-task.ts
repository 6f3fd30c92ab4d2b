import { isRecord } from '#bridge/shapes.ts'
import type { CredentialRecord } from '../../accounts/vault/credential-record.ts'
import type { Claim, PublishingJournalRecord } from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'
import { publishFail } from '../publishing-error.ts'
import type { ManagerCore } from './manager-core.ts'
import { taskKey } from './task-operation.ts'

export type RecordChanges = Partial<PublishingJournalRecord>

/** A task's record in the hands of the work that holds its chain. It follows every save. */
export class HeldTask {
  readonly core: ManagerCore
  readonly context: PublishingContext
  record: PublishingJournalRecord
  private lastSave: Promise<unknown> = Promise.resolve()

  constructor(core: ManagerCore, context: PublishingContext, record: PublishingJournalRecord) {
    this.core = core
    this.context = context
    this.record = record
  }

  static async read(
    core: ManagerCore,
    context: PublishingContext,
    taskId: string,
  ): Promise<HeldTask | undefined> {
    const record = await core.options.journal.read(context.ownerId, taskId)
    return record ? new HeldTask(core, context, record) : undefined
  }

  get key(): string {
    return taskKey(this.context, this.record.taskId)
  }

  get claim(): Claim {
    if (!this.record.claim) throw new Error('the task has not been claimed')
    return this.record.claim
  }

  /** Whether the post at this address is another task's, however alike the two are. */
  async isOthersReceipt(url: string): Promise<boolean> {
    const { core, context, record } = this
    const taskId = await core.options.journal.taskOfReceipt(context.ownerId, url)
    return taskId !== undefined && taskId !== record.taskId
  }

  /** Changes what the next save will write. */
  amend(changes: RecordChanges): void {
    this.record = { ...this.record, ...changes }
  }

  /**
   * Saves run in the order of their calls, each on the result of the last, so that the callbacks of an
   * adapter can't undo each other. After a failed one the record is as it was.
   */
  save(changes: RecordChanges = {}): Promise<void> {
    const saving = this.lastSave.then(async () => {
      const { core, context, record } = this
      const next = { ...record, ...changes, updatedAt: core.timestamp() }
      this.record = await core.options.journal.write(context.ownerId, record.taskId, next)
    })
    this.lastSave = saving.catch(() => {})
    return saving
  }

  /** Completes when no save is under way. */
  async settled(): Promise<void> {
    await this.lastSave
  }

  /** Keeps the record as evidence, before a new attempt takes its place. */
  async archive(): Promise<void> {
    const { core, context, record } = this
    const archived = { ...record, originalTaskId: record.taskId }
    await core.options.journal.write(context.ownerId, record.deviceId, archived)
  }

  async call(action: string, body: object, context = this.context): Promise<unknown> {
    const { taskId, deviceId } = this.record
    context.assertCurrent()
    const path = `/desktop/publish-queue/${encodeURIComponent(taskId)}/${action}`
    return context.request(path, { method: 'POST', body, deviceId })
  }

  /** A call under the lease. Answers the service's row if it is of this very attempt. */
  async callLeased(
    action: string,
    body: object,
    context = this.context,
  ): Promise<Record<string, unknown> | undefined> {
    const { attempt, leaseToken } = this.claim
    const row = await this.call(action, { attempt, leaseToken, ...body }, context)
    const isOwn = isRecord(row) && row.id === this.record.taskId && row.attempt === attempt
    return isOwn ? row : undefined
  }

  credential(): Promise<CredentialRecord> {
    return this.core.credential(this.context, this.claim.task)
  }

  /**
   * The login that sees the account's posts. Unbound and bound again, an account has another id, and only
   * its name is the same: enough to look for a post, never to publish one.
   */
  async readingCredential(): Promise<CredentialRecord> {
    const { vault } = this.core.options
    const { ownerId } = this.context
    const { accountId, platformKey, accountName } = this.claim.task
    if (!(await vault.read(ownerId, accountId))) {
      const again = (await vault.list(ownerId, { skipsDamaged: true })).find(
        (login) => login.platformKey === platformKey && login.accountName === accountName,
      )
      if (again) return this.core.credential(this.context, again)
    }
    return this.credential()
  }

  /** The account's login, unless the user has signed in to it anew since that generation. */
  async unchangedCredential(
    changedMessage: string,
    savedAt = this.record.credentialSavedAt,
  ): Promise<CredentialRecord> {
    const credential = await this.credential()
    if (credential.savedAt !== savedAt) publishFail('CREDENTIAL_CHANGED', changedMessage)
    return credential
  }
}
