import type { BrowserWindow } from 'electron'
import type { BrowserCookie } from '../../../accounts/outside-windows/browser-cookie.ts'
import type {
  ClaimedArticle,
  ImagePolicy,
  TaskPageScripts,
  WindowReport,
} from '../../adapter-contract.ts'
import type { FailureDetails } from '../../publishing-error.ts'
import type {
  PublishingWindow,
  PublishingWindowDefinition,
  PublishingWindowOptions,
} from '../../window/window-contract.ts'

export const RESULT_POLL_MS = 2000
const VERIFY_INTERVAL_MS = 15_000

export interface ResultReadOptions {
  /** The claimed article, and the addresses that the journal knows for it. */
  record: {
    claim: { article: ClaimedArticle }
    imagePolicy?: ImagePolicy
    receipt?: { url: string }
    receiptCheckpoint?: { url: string }
  }
  /**
   * A row of a list is this post only if it dates from `createdAt` or later. What is older than `retriedAt`
   * is an earlier try's.
   */
  task: { createdAt: string; retriedAt?: string | undefined; publishedUrl?: string }
  cookies: readonly BrowserCookie[]
  pageScripts: TaskPageScripts
  signal: AbortSignal
  /** Awaited before whatever could lead to a result or a click. Throws to stop the read. */
  verify: () => unknown
  /** Whether the post at this address is another task's, however alike the two are. */
  isOthersReceipt: (url: string) => Promise<boolean>
  /** Every change of what the page shows. */
  onState?: (state: string, diagnostic?: FailureDetails) => void
  /** Only the changes that surely concern this post, or that need a person. */
  onObservation?: (state: string) => unknown
  onWindowReady?: WindowReport
  /** Runs the one native click with the host's input slot. */
  withNavigationInput?: <T>(action: () => Promise<T>) => Promise<T>
  /** False collects no page bundles. */
  captureFailure?: boolean
  /** An adapter's window. It keeps its own navigation gate and stays open. */
  browser?: ResultWindow
  openWindow?: (
    options: PublishingWindowOptions,
    definition: PublishingWindowDefinition,
  ) => Promise<ResultWindow>
  now?: () => number
  pause?: (durationMs: number, signal: AbortSignal) => Promise<void>
  pollMs?: number
  refreshMs?: number
  timeoutMs?: number
  /** From then on a window that nobody has seen may answer that the result is pending. */
  observationUntil?: number
}

/** As much of a publishing window as reading needs: no command but `public` can be sent through it. */
export interface ResultWindow extends Pick<
  PublishingWindow,
  | 'load'
  | 'url'
  | 'readResultState'
  | 'openRecheckResult'
  | 'refreshNeteaseResult'
  | 'focus'
  | 'hasBeenShown'
  | 'diagnostic'
  | 'collectDiagnostic'
  | 'collectFailureBundle'
  | 'dispose'
> {
  readonly window: BrowserWindow
  command(name: 'public', input: object): Promise<{ ready?: boolean; matches?: unknown }>
}

/** The caller's check asks the service. While nothing is being decided, now and then is enough. */
export function throttled(verify: () => unknown, now: () => number): () => Promise<void> {
  let verifiedAt = -Infinity
  return async () => {
    if (now() - verifiedAt < VERIFY_INTERVAL_MS) return
    await verify()
    verifiedAt = now()
  }
}
