import { memberAt } from '../core/foreign-data.ts'

/**
 * Why the service could not be reached. These words stand in health and reports in place of error
 * texts, which may hold addresses.
 */
export const CONNECTION_REASONS = [
  'network-error',
  'dns-failed',
  'tls-failed',
  'connection-refused',
  'connection-reset',
  'timeout',
  'handshake-timeout',
  'heartbeat-timeout',
  'session-rejected',
  'connection-replaced',
  'protocol-invalid',
  'http-rejected',
  'invalid-ack',
  'device-unregistered',
  'health-read-failed',
] as const
export type ConnectionReason = (typeof CONNECTION_REASONS)[number]

/** Requests fail with the browser's codes (ERR_…), the control channel's socket with Node's. */
const REASONS: Readonly<Record<string, ConnectionReason>> = {
  ENOTFOUND: 'dns-failed',
  EAI_AGAIN: 'dns-failed',
  ERR_NAME_NOT_RESOLVED: 'dns-failed',
  ERR_NAME_RESOLUTION_FAILED: 'dns-failed',
  CERT_HAS_EXPIRED: 'tls-failed',
  DEPTH_ZERO_SELF_SIGNED_CERT: 'tls-failed',
  SELF_SIGNED_CERT_IN_CHAIN: 'tls-failed',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'tls-failed',
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: 'tls-failed',
  ERR_TLS_CERT_ALTNAME_INVALID: 'tls-failed',
  ECONNREFUSED: 'connection-refused',
  ERR_CONNECTION_REFUSED: 'connection-refused',
  ECONNRESET: 'connection-reset',
  ERR_CONNECTION_RESET: 'connection-reset',
  ERR_CONNECTION_CLOSED: 'connection-reset',
  ERR_EMPTY_RESPONSE: 'connection-reset',
  ETIMEDOUT: 'timeout',
  ERR_TIMED_OUT: 'timeout',
  ERR_CONNECTION_TIMED_OUT: 'timeout',
}

/** The reason for a failed request or socket, from its error or the event that wraps it. */
export function connectionFailure(failure: unknown): ConnectionReason {
  const wrapped = memberAt(failure, 'error')
  const errors = [memberAt(failure, 'cause'), failure, memberAt(wrapped, 'cause'), wrapped]
  const code = errors.map(failureCode).find((found) => found !== undefined)
  if (code !== undefined && Object.hasOwn(REASONS, code)) return REASONS[code]!
  if (code?.startsWith('ERR_CERT_')) return 'tls-failed'
  const timedOut = errors.some((error) =>
    ['TimeoutError', 'AbortError'].includes(String(memberAt(error, 'name'))),
  )
  return timedOut ? 'timeout' : 'network-error'
}

function failureCode(error: unknown): string | undefined {
  const code = memberAt(error, 'code')
  if (typeof code === 'string') return code
  // The browser's network puts its code into the text and nowhere else.
  return /^net::(ERR_\w+)$/u.exec(String(memberAt(error, 'message')))?.[1]
}
