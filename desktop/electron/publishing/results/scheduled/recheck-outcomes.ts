import { oneOf } from '#bridge/shapes.ts'
import { failureCodeOf } from '../../manager/failure-diagnostics.ts'
import { marksOf } from '../../publishing-error.ts'

/**
 * What the service is told of each ending. It grants a recheck one execution, so what was never read
 * is deferred; "unknown" is for what was read, or begun, and isn't final.
 */
export const RECHECK_OUTCOME_BY_KIND = {
  verified: completed('alive', 'verified'),
  rejected: completed('gone', 'platform-removed'),
  'terminal-not-found': completed('gone', 'platform-removed'),
  'public-404': completed('gone', 'public-not-found'),
  'pending-review': completed('unknown', 'under-review'),
  draft: completed('unknown', 'under-review'),
  'content-unconfirmed': completed('unknown', 'under-review'),
  challenge: completed('unknown', 'challenge-suspected'),
  network: completed('unknown', 'network-error'),
  deferred: { outcome: 'deferred' },
} as const

export type RecheckKind = keyof typeof RECHECK_OUTCOME_BY_KIND

export interface RecheckEnding {
  kind: RecheckKind
  /** Where the post was verified. */
  url?: string
}

const NETWORK_ERROR_CODES: ReadonlySet<string> = new Set([
  'PUBLISH_PAGE_NETWORK_FAILED',
  'PUBLISH_PAGE_TIMEOUT',
  'PUBLISH_PAGE_DNS_FAILED',
  'PUBLISH_PAGE_TLS_FAILED',
  'ERR_TIMED_OUT',
  'ERR_CONNECTION_TIMED_OUT',
  'ERR_CONNECTION_RESET',
  'ERR_CONNECTION_CLOSED',
  'ERR_CONNECTION_REFUSED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_NAME_RESOLUTION_FAILED',
  'ERR_INTERNET_DISCONNECTED',
  'ERR_NETWORK_CHANGED',
  'ERR_ADDRESS_UNREACHABLE',
  'ERR_PROXY_CONNECTION_FAILED',
  'ERR_TUNNEL_CONNECTION_FAILED',
  'ERR_SSL_PROTOCOL_ERROR',
  'ECONNRESET',
  'ECONNREFUSED',
  'ECONNABORTED',
  'ETIMEDOUT',
  'ENOTFOUND',
  'EAI_AGAIN',
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_HEADERS_TIMEOUT',
  'UND_ERR_SOCKET',
])

/** The ending of a read that has watched a page in this state until its time was up. */
export function classifyPendingState(state: string): RecheckKind {
  if (state === 'not-found' || state === 'not-published') return 'terminal-not-found'
  return oneOf(['pending-review', 'draft', 'content-unconfirmed'])(state) ? state : 'deferred'
}

export function classifyRecheckTerminal(failure: unknown, lastObservation?: string): RecheckKind {
  const code = failureCodeOf(failure)
  if (code.endsWith('RECHECK_SCRIPTS_OUTDATED') || code === 'RESULT_RECHECK_UNSUPPORTED') {
    return 'deferred'
  }
  if (code.endsWith('RECHECK_REJECTED') || lastObservation === 'review-rejected') return 'rejected'
  if (marksOf(failure).diagnostic?.responseStatus === 404 || code.endsWith('_404')) {
    return 'public-404'
  }
  if (lastObservation === 'verification') return 'challenge'
  return isTerminalNetworkError(failure) ? 'network' : 'deferred'
}

function isTerminalNetworkError(failure: unknown): boolean {
  const code = failureCodeOf(failure)
  const networkCode = marksOf(failure).diagnostic?.networkCode
  return (
    NETWORK_ERROR_CODES.has(code) ||
    code.startsWith('ERR_CERT_') ||
    (failure instanceof Error && failure.name === 'TimeoutError') ||
    (typeof networkCode === 'string' && NETWORK_ERROR_CODES.has(networkCode.replace(/^net::/u, '')))
  )
}

function completed(state: 'alive' | 'gone' | 'unknown', detail: string) {
  return { outcome: 'completed', state, detail } as const
}
