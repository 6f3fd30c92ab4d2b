import { randomUUID } from 'node:crypto'
import { oneOf } from '#bridge/shapes.ts'
import type { PublishingJournalRecord } from '../../journal/journal-record.ts'
import type { PublishingJournal } from '../../journal/publishing-journal.ts'
import type { ResultRules } from '../../manager/manager-contract.ts'
import type { PublishingManager } from '../../manager/publishing-manager.ts'
import { readTaskRow, type TaskRow } from '../../manager/task-row.ts'
import { scanTasks } from '../../manager/task-scan.ts'
import { QuietRecords } from '../../manager/quiet-records.ts'
import { RepeatedRequest } from '../../repeated-request.ts'
import { LoginPolls, type PolledLogin } from '../login-polls.ts'
import { awaitsTime, followupAfterItsEnd } from './followup-rules.ts'

const POLL_MS = 15_000

const hasEnded = oneOf(['uncertain', 'failed', 'published'])

export interface ReceiptFollowupsOptions {
  manager: Pick<
    PublishingManager,
    'updateBlocked' | 'hasActive' | 'accountBusy' | 'save' | 'beginRecheck'
  >
  journal: Pick<PublishingJournal, 'queueReadScope' | 'read' | 'serial' | 'revision'>
  results: Pick<ResultRules, 'canFollowReceipt'>
  /** False while an update waits for the host to fall idle. Looks that have begun go on. */
  startAllowed: () => boolean
  now?: () => number
  pollMs?: number
}

/**
 * Has the manager look again for posts whose outcome is open, whenever their follow-up is due and
 * whether or not the queue runs. It never claims, retries or executes a task.
 */
export class PublishingReceiptFollowups extends LoginPolls {
  constructor(options: ReceiptFollowupsOptions) {
    const logins = new WeakMap<PolledLogin, LoginFollowups>()
    super({
      pollMs: options.pollMs ?? POLL_MS,
      firstPollMs: 0,
      isBlocked: () => options.manager.updateBlocked,
      poll(login) {
        const followups = logins.get(login) ?? new LoginFollowups(options, login)
        logins.set(login, followups)
        return followups.look()
      },
    })
  }
}

class LoginFollowups {
  private readonly options: ReceiptFollowupsOptions
  private readonly login: PolledLogin
  private readonly now: () => number
  private readonly quiet: QuietRecords
  private readonly taskScan = new RepeatedRequest((reply) => reply)

  constructor(options: ReceiptFollowupsOptions, login: PolledLogin) {
    this.options = options
    this.login = login
    this.now = options.now ?? Date.now
    this.quiet = new QuietRecords(options.journal)
  }

  async look(): Promise<void> {
    if (!this.mayGoOn()) return
    const rows = await scanTasks(this.login.context, this.options.journal, this.taskScan)
    for (const row of rows.map(readTaskRow)) {
      if (!this.mayGoOn()) return
      // One unreadable record must not hold up the others, and a refused recheck reports itself.
      if (this.isAtRest(row) && !this.quiet.has(row)) await this.follow(row).catch(() => {})
    }
  }

  private mayGoOn(): boolean {
    return this.login.isCurrent() && this.options.startAllowed()
  }

  private isAtRest({ id, userId, accountId, status, archivedAt }: TaskRow): boolean {
    const { manager } = this.options
    const { ownerId } = this.login.context
    if (userId !== ownerId || archivedAt || !hasEnded(status)) return false
    return !manager.hasActive(ownerId, id) && !manager.accountBusy(ownerId, accountId)
  }

  private async follow(row: TaskRow): Promise<void> {
    const { manager, journal, results } = this.options
    const { context, signal } = this.login
    const noteQuiet = this.quiet.examine(row)
    let record = await journal.read(context.ownerId, row.id)
    if (!record || !(awaitsTime(record) || results.canFollowReceipt(record, row, this.now()))) {
      noteQuiet()
      return
    }
    if (this.mayGoOn() && followupAfterItsEnd(record, row, this.now())) {
      record = await journal.serial(context.ownerId, row.id, () => this.saveEnd(row))
    }
    if (!record || !this.mayGoOn() || !results.canFollowReceipt(record, row, this.now())) return
    const command = { commandId: randomUUID(), signal, automatic: true }
    await manager.beginRecheck(context, row.id, command)
  }

  /** Decides anew inside the record's chain, since the manager may have written meanwhile. */
  private async saveEnd(row: TaskRow): Promise<PublishingJournalRecord | null> {
    const { manager, journal } = this.options
    const { context } = this.login
    const record = await journal.read(context.ownerId, row.id)
    if (!record || !this.login.isCurrent() || !this.isAtRest(row)) return null
    const receiptFollowup = followupAfterItsEnd(record, row, this.now())
    if (!receiptFollowup) return record
    return manager.save(context, { ...record, receiptFollowup }, record.phase)
  }
}
