import { parseSecureAddress } from '../../../core/outside-address.ts'
import { PUBLISHING_RESULT_REFRESH_MS } from '../wait-policy.ts'
import type { PublishingWindowDefinition } from '../window-contract.ts'

const MAX_INTERVAL_MS = 120_000
const MAX_COUNT = 256

/** Reloading such a page might lose a draft, or send it again. */
const WORK_PAGE = /publish|editor|edit|draft|write|compose|login|passport|captcha/iu

/** What the page was seen to wait for. */
export interface AwaitedState {
  state?: string
  evidence?: string
  refreshable?: boolean
  titleMatched?: boolean
  submittedAt?: number
}

export interface WaitRefreshOptions {
  url: () => string
  loading: () => boolean
  /** Whether a reload would lose nothing that somebody has typed. */
  safe: () => Promise<boolean>
  refresh: (href: string) => Promise<void>
  signal: AbortSignal
  definition: Pick<PublishingWindowDefinition, 'isReloadable' | 'isSubmittedList'>
  now?: () => number
}

/** Reloads a list that doesn't show a new state by itself. It never goes to any other address. */
export class WaitRefresh {
  private readonly options: Required<WaitRefreshOptions>
  /** Names what is waited on; empty while nothing is. */
  private identity = ''
  private nextAt = 0
  private intervalMs = PUBLISHING_RESULT_REFRESH_MS
  private reloading = false
  private attempts = 0
  private failures = 0

  constructor({ now = Date.now, ...options }: WaitRefreshOptions) {
    this.options = { now, ...options }
  }

  /** True when it tried a reload. Fails only when the execution stops. */
  async check(awaited: AwaitedState): Promise<boolean> {
    const { url, loading, signal, definition, now } = this.options
    signal.throwIfAborted()
    const href = url()
    if (!mayReload(awaited, href, definition)) {
      this.reset()
      return false
    }
    const identity = [href, awaited.state, awaited.submittedAt].join('|')
    if (identity !== this.identity) {
      this.reset()
      this.identity = identity
      this.nextAt = now() + this.intervalMs
      return false
    }
    if (this.reloading || now() < this.nextAt || loading()) return false
    this.reloading = true
    try {
      return await this.reloadIfSafe(href, identity)
    } finally {
      this.reloading = false
    }
  }

  reset(): void {
    this.identity = ''
    this.nextAt = 0
    this.intervalMs = PUBLISHING_RESULT_REFRESH_MS
  }

  stats(): { waitRefreshAttempts: number; waitRefreshFailures: number } {
    return {
      waitRefreshAttempts: Math.min(this.attempts, MAX_COUNT),
      waitRefreshFailures: Math.min(this.failures, MAX_COUNT),
    }
  }

  private async reloadIfSafe(href: string, identity: string): Promise<boolean> {
    const { url, loading, safe, refresh, signal, now } = this.options
    const isSafe = await safe()
    signal.throwIfAborted()
    if (!isSafe || url() !== href || loading() || this.identity !== identity) {
      this.reset()
      return false
    }
    this.attempts += 1
    try {
      await refresh(href)
      this.intervalMs = PUBLISHING_RESULT_REFRESH_MS
    } catch {
      signal.throwIfAborted()
      this.failures += 1
      this.intervalMs = Math.min(this.intervalMs * 2, MAX_INTERVAL_MS)
    }
    this.nextAt = now() + this.intervalMs
    return true
  }
}

function mayReload(
  awaited: AwaitedState,
  href: string,
  { isReloadable, isSubmittedList }: WaitRefreshOptions['definition'],
): boolean {
  const { state, evidence, refreshable, titleMatched, submittedAt } = awaited
  if (state === 'account-action') {
    return evidence === 'account-review' && refreshable === true && isReloadable?.(href) === true
  }
  if (state === 'submitted-list') {
    return evidence === 'confirmed-submission-intent' && isSubmittedList?.(href) === true
  }
  return (
    (state === 'pending-review' || state === 'published-record') &&
    evidence === 'matching-management-row' &&
    titleMatched === true &&
    Number.isFinite(submittedAt) &&
    (isReloadable?.(href) || isListAddress(href))
  )
}

function isListAddress(href: string): boolean {
  const url = parseSecureAddress(href)
  return url !== undefined && !WORK_PAGE.test(url.pathname + url.search)
}
