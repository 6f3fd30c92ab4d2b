/**
 * What may be kept of a request: fixed words, a status and times. Never an address, a header or the
 * browser's identifier.
 */
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { words } from '../../shared/step-row.ts'

const MAX_ROWS = 32

const MAX_COUNT = 9999
const MAX_TIME_MS = 86_400_000

const NETWORK_ERRORS = words(`
    ERR_ABORTED ERR_FAILED ERR_TIMED_OUT ERR_CONNECTION_TIMED_OUT ERR_CONNECTION_RESET
    ERR_CONNECTION_CLOSED ERR_CONNECTION_REFUSED ERR_NAME_NOT_RESOLVED ERR_INTERNET_DISCONNECTED
    ERR_NETWORK_CHANGED ERR_ADDRESS_UNREACHABLE ERR_CERT_AUTHORITY_INVALID ERR_CERT_DATE_INVALID
    ERR_CERT_COMMON_NAME_INVALID ERR_SSL_PROTOCOL_ERROR ERR_BLOCKED_BY_CLIENT
    ERR_BLOCKED_BY_RESPONSE ERR_HTTP2_PROTOCOL_ERROR ERR_QUIC_PROTOCOL_ERROR
    ERR_INSUFFICIENT_RESOURCES
  `)

export type ObserverState = 'observing' | 'enable-failed' | 'detached' | 'closed'

export interface RequestRow {
  ordinal: number
  state: 'started' | 'response-received' | 'finished' | 'failed' | 'redirected'
  status: number | null
  error: string | null
  startedMs: number
  elapsedMs: number
}

/** The first requests of one span of time, and how each went on. */
export class RequestLog<Facts extends object> {
  private readonly now: () => number
  private readonly errors: readonly string[]
  private readonly beganAt: number
  private readonly rows: (RequestRow & Facts)[] = []
  private readonly inFlight = new Map<string, RequestRow & Facts>()
  private dropped = 0

  constructor(now: () => number, ownErrors: readonly string[]) {
    this.now = now
    this.errors = [...NETWORK_ERRORS, ...ownErrors]
    this.beganAt = now()
  }

  get elapsedMs(): number {
    return boundedTime(this.now() - this.beganAt)
  }

  get droppedRequests(): number {
    return boundedCount(this.dropped)
  }

  tracks(requestId: string): boolean {
    return this.inFlight.has(requestId)
  }

  start(requestId: string, facts: Facts): void {
    if (this.rows.length >= MAX_ROWS) {
      this.dropped += 1
      return
    }
    const row: RequestRow & Facts = {
      ordinal: this.rows.length + 1,
      ...facts,
      state: 'started',
      status: null,
      error: null,
      startedMs: this.elapsedMs,
      elapsedMs: 0,
    }
    this.rows.push(row)
    this.inFlight.set(requestId, row)
  }

  /** Takes an event of a request in flight into its row, and answers the row. */
  follow(requestId: string, method: string, event: Record<string, unknown>) {
    const row = this.inFlight.get(requestId)
    if (!row) return undefined
    const response = responseOf(event)
    if (response) row.status = isWhole(response.status, 100, 599) ? response.status : null
    if (method === 'Network.responseReceived') row.state = 'response-received'
    if (method === 'Network.loadingFinished') this.end(requestId, row, 'finished')
    if (event.redirectResponse) this.end(requestId, row, 'redirected')
    if (method === 'Network.loadingFailed') {
      const name = String(event.errorText).replace(/^net::/u, '')
      row.error = this.errors.includes(name) ? name : 'ERR_OTHER'
      this.end(requestId, row, 'failed')
    }
    return row
  }

  snapshot(): (RequestRow & Facts)[] {
    for (const row of this.inFlight.values()) this.time(row)
    return this.rows.map((row) => ({ ...row }))
  }

  /** The rows stay as they are now. */
  stop(): void {
    for (const [requestId, row] of this.inFlight) this.end(requestId, row, row.state)
  }

  private end(requestId: string, row: RequestRow, state: RequestRow['state']): void {
    row.state = state
    this.time(row)
    this.inFlight.delete(requestId)
  }

  private time(row: RequestRow): void {
    row.elapsedMs = boundedTime(this.elapsedMs - row.startedMs)
  }
}

/** The answer that an event tells of: a request's own, or the one that has redirected it. */
export function responseOf(event: Record<string, unknown>): Record<string, unknown> | undefined {
  return [event.response, event.redirectResponse].find(isRecord)
}

export function boundedCount(count: number): number {
  return Math.min(count, MAX_COUNT)
}

function boundedTime(timeMs: number): number {
  return Number.isFinite(timeMs) && timeMs > 0 ? Math.min(Math.floor(timeMs), MAX_TIME_MS) : 0
}
