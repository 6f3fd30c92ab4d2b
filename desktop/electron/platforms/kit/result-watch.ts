import type { Receipt } from '../../publishing/adapter-contract.ts'
import type { AnyRun } from './adapter-run.ts'
import type { PublicCheck } from './common-commands.ts'

export interface ResultWatchOptions {
  /** From the start of one probe to the next. */
  resultPollMs?: number
}

/**
 * Looks for the post at its address beside the run: the editor may take it and stay where it is, and a
 * post's own page doesn't show by itself that its review has ended.
 */
export class ResultWatch {
  receipt: Receipt | undefined

  private readonly run: AnyRun
  private readonly options: ResultWatchOptions
  private readonly ended = new AbortController()
  private probing: Promise<void> | undefined
  private lastStart = -Infinity

  constructor(run: AnyRun, options: ResultWatchOptions) {
    this.run = run
    this.options = options
  }

  /** The post's page is on screen, and may only be slow to show the article. */
  giveTime(): void {
    if (this.lastStart === -Infinity) this.lastStart = Date.now()
  }

  /** Starts a probe, unless one runs or the last is too recent. */
  lookFor(url: string, probe: (signal: AbortSignal) => Promise<PublicCheck | null>): void {
    if (this.probing || Date.now() - this.lastStart < (this.options.resultPollMs ?? 30_000)) return
    this.lastStart = Date.now()
    const signal = AbortSignal.any([this.run.signal, this.ended.signal])
    this.probing = probe(signal)
      .then((answer) => {
        const isPublic = answer?.matches === true && answer.url === url
        if (!signal.aborted && isPublic) this.receipt = this.run.receipt(url)
      })
      .catch(() => {}) // the next probe tries again
      .finally(() => (this.probing = undefined))
  }

  /** No probe's window outlives the run. */
  async end(): Promise<void> {
    this.ended.abort()
    await this.probing
  }
}
