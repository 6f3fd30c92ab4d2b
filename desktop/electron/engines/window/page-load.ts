import type { WebContents } from 'electron'
import { isAbortedLoad } from '../../accounts/outside-windows/auth-load-error.ts'
import { after } from '../../core/timers.ts'

const LOAD_LIMIT_MS = 30_000
const ABORTED = -3

const PASSING_FAILURES = new Set([
  'ERR_TIMED_OUT',
  'ERR_CONNECTION_TIMED_OUT',
  'ERR_CONNECTION_RESET',
  'ERR_CONNECTION_CLOSED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_NETWORK_CHANGED',
  'ERR_INTERNET_DISCONNECTED',
])

/**
 * Ends when a new document is ready at an address that `hasArrived` accepts: its images and counters
 * may stay pending long after the chat is usable. Fails with the reason of `ended`.
 */
export async function loadPage(
  contents: WebContents,
  address: string,
  hasArrived: (address: string) => boolean,
  ended: AbortSignal,
): Promise<void> {
  const releases: (() => void)[] = []
  const arrival = new Promise<void>((resolve, reject) => {
    // The document that is being left can still become ready, and even complete the load.
    let hasCommitted = false
    const onCommit = () => (hasCommitted = true)
    const onReady = () => {
      if (hasCommitted && !contents.isDestroyed() && hasArrived(contents.getURL())) resolve()
    }
    const onJump = (_event: unknown, url: string, isMainFrame: boolean) => {
      if (isMainFrame && url === address && address.includes('#') && !hasCommitted) resolve()
    }
    const onFailure = (
      _event: unknown,
      code: number,
      description: string,
      _url: string,
      isMainFrame: boolean,
    ) => {
      if (isMainFrame && code !== ABORTED)
        reject(networkError(/ERR_[A-Z_]+/u.exec(description)?.[0] ?? 'ERR_FAILED'))
    }
    const onEnd = () => reject(ended.reason as Error)

    contents.on('did-navigate', onCommit).on('did-navigate-in-page', onJump)
    contents.on('dom-ready', onReady).on('did-fail-load', onFailure)
    ended.addEventListener('abort', onEnd)
    releases.push(
      after(LOAD_LIMIT_MS, () => reject(networkError('ERR_TIMED_OUT'))),
      () => contents.off('did-navigate', onCommit).off('did-navigate-in-page', onJump),
      () => contents.off('dom-ready', onReady).off('did-fail-load', onFailure),
      () => ended.removeEventListener('abort', onEnd),
    )
    contents.loadURL(address).then(onReady, (error: Error) => {
      // The site has sent the page on by itself; its next document counts.
      if (!isAbortedLoad(error)) reject(error)
    })
  })
  await arrival.finally(() => releases.forEach((release) => release()))
}

export function networkCodeOf(error: unknown): string {
  const { code } = (error ?? {}) as { code?: unknown }
  return typeof code === 'string' ? code.replace(/^net::/u, '') : ''
}

export function isWorthRetrying(error: unknown): boolean {
  return PASSING_FAILURES.has(networkCodeOf(error))
}

function networkError(code: string): Error {
  return Object.assign(new Error('the page did not load'), { code })
}
