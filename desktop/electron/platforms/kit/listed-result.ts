import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import type { Receipt } from '../../publishing/adapter-contract.ts'
import { readPublishingResult } from '../../publishing/results/machine/read-publishing-result.ts'
import type { PageResultSource } from '../../publishing/results/result-source.ts'
import type { AnyRun } from './adapter-run.ts'
import { confirmIntent } from './result-steps.ts'

/** What a list may show that is a stage of its own. */
const REPORTED_STATES: readonly PublishingStage[] = [
  'pending-review',
  'verification',
  'login',
  'admin-scan',
  'account-action',
]

/** How often the list is read, and how often it is loaded again. */
interface ListPace {
  pollMs?: number
  refreshMs?: number
}

/**
 * For platforms that answer a publication with their list of posts. An older post may have the same
 * title, so the run keeps the time of its own submission: only a row from then on is ours.
 */
export class ListedResult {
  submittedAt: number | undefined

  private readonly run: AnyRun
  private readonly row: PageResultSource
  private readonly pace: ListPace

  constructor(run: AnyRun, row: PageResultSource, pace: ListPace = {}) {
    this.run = run
    this.row = row
    this.pace = pace
  }

  noteGrant(): void {
    this.submittedAt ??= Date.now()
  }

  /** Whether this run's click has passed. A person may click hours after the grant. */
  async confirm(input?: { nonce: string }): Promise<boolean> {
    const { run } = this
    const wasConfirmed = run.confirmed
    const confirmed = await confirmIntent(run, input)
    if (confirmed && !wasConfirmed && !run.options.automatic) this.submittedAt = Date.now()
    return confirmed
  }

  /** Follows the post from the list, which the window shows, to its public page. */
  async read(): Promise<Receipt | undefined> {
    const { run, submittedAt } = this
    if (submittedAt === undefined) return undefined
    const { article, cookies, pageScripts, onWindowReady } = run.options
    return readPublishingResult(this.row, {
      browser: run.page,
      record: { claim: { article } },
      task: { createdAt: new Date(submittedAt).toISOString() },
      cookies,
      pageScripts,
      onWindowReady,
      signal: run.signal,
      pollMs: this.pace.pollMs ?? run.timing.pollMs,
      refreshMs: this.pace.refreshMs,
      verify: () => run.signal.throwIfAborted(),
      onState: (state) =>
        run.stage(REPORTED_STATES.find((stage) => stage === state) ?? 'result-link'),
    })
  }
}
