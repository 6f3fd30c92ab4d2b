import type { PublishingJournal } from '../../journal/publishing-journal.ts'
import type { BackgroundVerifier } from '../../manager/manager-contract.ts'
import type { PublishingManager } from '../../manager/publishing-manager.ts'
import type { TaskRow } from '../../manager/task-row.ts'
import type { PublishingContext } from '../../publishing-context.ts'
import { LoginPolls, type PolledLogin } from '../../results/login-polls.ts'
import { backOff } from '../queue-setbacks.ts'
import { QuietRecords } from '../../manager/quiet-records.ts'
import { TaskPages } from './task-pages.ts'
import { deliverOutcome, type OutcomeDelivery } from './terminal-outcome.ts'

export interface TerminalSyncServices {
  manager: OutcomeDelivery['manager'] &
    Pick<PublishingManager, 'hasActive' | 'keepsReview' | 'updateBlocked'>
  journal: Pick<PublishingJournal, 'read' | 'serial' | 'revision'>
}

const POLL_MS = 15_000
const ROWS_AT_ONCE = 4

/** Runs a `PublishingTerminalSync` for every login, whether or not its queue runs. */
export function terminalSyncVerifier(services: TerminalSyncServices): BackgroundVerifier {
  const syncs = new WeakMap<PolledLogin, PublishingTerminalSync>()
  return new LoginPolls({
    pollMs: POLL_MS,
    firstPollMs: 0,
    isBlocked: () => services.manager.updateBlocked,
    poll(login) {
      const sync = syncs.get(login) ?? new PublishingTerminalSync(services, login)
      syncs.set(login, sync)
      return sync.tick()
    },
  })
}

/**
 * Delivers the receipts and failure reports that the journal holds and the service has not taken yet,
 * also those of attempts that a crash cut short. It opens no window.
 */
export class PublishingTerminalSync {
  private readonly services: TerminalSyncServices
  private readonly context: PublishingContext
  private readonly isCurrent: () => boolean
  private readonly pages: TaskPages
  private readonly quiet: QuietRecords
  /** Passes that have failed in a row. */
  private failures = 0

  constructor(services: TerminalSyncServices, login: Omit<PolledLogin, 'signal'>) {
    this.services = services
    this.context = login.context
    this.isCurrent = () => login.isCurrent()
    this.pages = new TaskPages(login.context)
    this.quiet = new QuietRecords(services.journal)
  }

  /** One pass over all tasks. Answers how long to wait for the next. */
  async tick(): Promise<number> {
    const isComplete = await this.pass().catch(() => false)
    this.failures = isComplete ? 0 : this.failures + 1
    return backOff(POLL_MS, this.failures)
  }

  /** False when a row has failed, which holds no other row back. */
  private async pass(): Promise<boolean> {
    let isComplete = true
    for await (const page of this.pages.readAll(this.isCurrent)) {
      const rows = page.filter((row) => !this.quiet.has(row))
      for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
        const group = rows.slice(start, start + ROWS_AT_ONCE)
        const results = await Promise.allSettled(group.map((row) => this.sync(row)))
        if (results.some(({ status }) => status === 'rejected')) isComplete = false
      }
    }
    return isComplete
  }

  private async sync(row: TaskRow): Promise<void> {
    const { context, isCurrent, services } = this
    const { manager } = services
    const isFree = () =>
      isCurrent() &&
      !manager.hasActive(context.ownerId, row.id) &&
      !manager.keepsReview(context.ownerId, row.id)
    // An execution holds the chain for hours, and a review may open while we wait for it.
    if (!isFree()) return
    await services.journal.serial(context.ownerId, row.id, async () => {
      if (!isFree()) return
      const noteQuiet = this.quiet.examine(row)
      if (await deliverOutcome({ ...services, context, row, isCurrent })) noteQuiet()
    })
  }
}
