import type { Receipt } from '../../adapter-contract.ts'
import { publishError, type FailureDetails, type MarkedError } from '../../publishing-error.ts'
import type { ResultQuery } from '../../window/window-contract.ts'
import type { PageResultSource, PublicAddressRule, SoughtPost } from '../result-source.ts'
import type { PostCandidate } from './post-candidate.ts'
import type { ResultReadOptions, ResultWindow } from './read-options.ts'

const BUNDLE_INTERVAL_MS = 60_000

/** How a look at a page ends: with the proof, or with what the machine is to do next. */
export type TurnEnd =
  | Receipt
  /** The window is on its way to another page, which is read at once. */
  | 'moved'
  /** The page must be left as it is for now. */
  | 'wait'
  /** The page was read, and proves nothing yet. */
  | 'open'

export interface ReadingParts {
  row: PageResultSource
  post: SoughtPost & { name: string; publicUrl: PublicAddressRule }
  browser: ResultWindow
  candidate: PostCandidate
  options: ResultReadOptions
  now: () => number
}

/** What the steps of one read share: its window, and what the caller has been told so far. */
export class ResultReading {
  readonly parts: ReadingParts
  /** The start of the time fence: the task's, or that of its latest try. No row is dated if the task has none. */
  sinceMs: number
  readonly createdMs: number
  readonly retriedMs: number
  state: string | undefined

  private observation: string | undefined
  private bundledAt = -Infinity

  constructor(parts: ReadingParts) {
    this.parts = parts
    const { createdAt, retriedAt = createdAt } = parts.options.task
    this.createdMs = Date.parse(createdAt)
    this.retriedMs = Date.parse(retriedAt)
    this.sinceMs = this.retriedMs
  }

  get isOwnWindow(): boolean {
    return this.parts.options.browser === undefined
  }

  /** Once a person may be looking at a window of ours, it is neither reloaded nor closed early. */
  get isUnattended(): boolean {
    const { browser } = this.parts
    const { window } = browser
    return (
      this.isOwnWindow &&
      !window.isDestroyed() &&
      !browser.hasBeenShown() &&
      !window.isVisible() &&
      !window.isMinimized() &&
      window.getChildWindows().every((child) => child.isDestroyed())
    )
  }

  query(): ResultQuery & { since: number } {
    const { post, now } = this.parts
    const scrolls = this.isUnattended
    return { title: post.content.title, now: now(), since: this.sinceMs, scrolls }
  }

  /** The proof, unless the post is another task's: who refuses a duplicate goes on listing the first. */
  async receipt(url: string): Promise<TurnEnd> {
    const { candidate, options } = this.parts
    const { verify, isOthersReceipt, signal, record } = options
    if (await isOthersReceipt(url)) {
      candidate.refuse()
      return 'open'
    }
    await verify()
    signal.throwIfAborted()
    return { url, contentHash: record.claim.article.contentHash }
  }

  async loadCandidate(url: string): Promise<TurnEnd> {
    this.parts.candidate.adopt(url)
    await this.parts.browser.load(url)
    return 'moved'
  }

  observe(state: string): void {
    if (state === this.state) return
    const { browser, options, now } = this.parts
    const diagnostic: FailureDetails = { ...browser.diagnostic(), observation: true }
    const wantsBundle =
      options.captureFailure !== false && this.isOwnWindow && state !== 'published-record'
    if (wantsBundle && now() - this.bundledAt >= BUNDLE_INTERVAL_MS) {
      this.bundledAt = now()
      diagnostic.pageBundlePending = browser.collectFailureBundle().catch(() => null)
    }
    options.onState?.(state, diagnostic)
    this.state = state
  }

  async passOn(observation: string): Promise<void> {
    if (observation === this.observation) return
    await this.parts.options.verify()
    await this.parts.options.onObservation?.(observation)
    this.observation = observation
  }

  error(suffix: string, message: string, diagnostic?: FailureDetails): MarkedError {
    return publishError(`${this.parts.row.pages.errorPrefix}_${suffix}`, message, diagnostic)
  }
}
