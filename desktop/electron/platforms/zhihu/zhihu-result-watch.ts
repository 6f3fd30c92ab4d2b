import type { Receipt } from '../../publishing/adapter-contract.ts'
import { zhihuArticleUrl } from './zhihu-addresses.ts'
import type { ZhihuRun } from './zhihu-run.ts'
import { probeZhihuPublic } from './zhihu-window.ts'

export interface ResultWatchOptions {
  probePublic?: typeof probeZhihuPublic
  /** From the start of one probe to the next. */
  resultPollMs?: number
}

/** The editor may take a post and stay where it is. This looks for the article beside the run. */
export class ResultWatch {
  receipt: Receipt | undefined

  private readonly run: ZhihuRun
  private readonly options: ResultWatchOptions
  private readonly ended = new AbortController()
  private probing: Promise<void> | undefined
  private lastStart = -Infinity

  constructor(run: ZhihuRun, options: ResultWatchOptions) {
    this.run = run
    this.options = options
  }

  /** Starts a probe, unless one runs or the last is too recent. */
  lookFor(draftId: string): void {
    if (this.probing || Date.now() - this.lastStart < (this.options.resultPollMs ?? 30_000)) return
    this.lastStart = Date.now()
    this.run.stage('verifying')
    this.probing = this.probe(draftId)
      .catch(() => {}) // the next probe tries again
      .finally(() => (this.probing = undefined))
  }

  /** No probe's window outlives the run. */
  async end(): Promise<void> {
    this.ended.abort()
    await this.probing
  }

  private async probe(draftId: string): Promise<void> {
    const { run } = this
    const { cookies, pageScripts } = run.options
    const signal = AbortSignal.any([run.signal, this.ended.signal])
    const probePublic = this.options.probePublic ?? probeZhihuPublic
    const answer = await probePublic({ draftId, spec: run.spec, cookies, pageScripts, signal })
    const url = zhihuArticleUrl(draftId)
    if (!signal.aborted && answer?.matches && answer.url === url) this.receipt = run.receipt(url)
  }
}
