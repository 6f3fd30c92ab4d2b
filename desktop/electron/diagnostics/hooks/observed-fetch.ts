/*
 * Wraps a fetch so that its breakdowns are logged and reported for the operation under way, while
 * the caller gets the same reply or error as without it. A reply with status 500 or above and a
 * thrown connection error both go through one inner function, which writes a log line and a
 * transport event. Requests made outside an operation are not told of.
 */
import type { HttpFetch } from '../../core/http.ts'
import { currentOperation, type OperationContext } from '../../core/operation-context.ts'
import { connectionFailure } from '../../link/connection-failure.ts'
import type { OperationReporter } from './operation-reporter.ts'

export interface ObservedFetchOptions {
  reporter: Pick<OperationReporter, 'log' | 'report'>
  fetch: HttpFetch
}

/** The host's transport for the channels: tells when the service breaks down or can't be reached. */
export function createObservedFetch({ reporter, fetch }: ObservedFetchOptions): HttpFetch {
  function tell(operation: OperationContext, url: string, code: string, status?: number): void {
    const { role, action } = operation
    const path = diagnosticPath(url)
    const failure = status === undefined ? code : `HTTP ${status}`
    reporter.log(operation, `${role}.${action}: ${failure} ${path}`)
    reporter.report(operation, { kind: 'transport', channel: role, action, code, status, path })
  }

  return async (url, init) => {
    const operation = currentOperation()
    try {
      const reply = await fetch(url, init)
      if (operation && reply.status >= 500) tell(operation, url, 'HTTP_SERVER_ERROR', reply.status)
      return reply
    } catch (error) {
      const failure = transportFailure(error, init?.signal)
      if (operation && failure) tell(operation, url, failure)
      throw error
    }
  }
}

/** Undefined when the caller itself gave the request up. */
function transportFailure(error: unknown, signal: AbortSignal | undefined): string | undefined {
  // An aborted request is judged by the signal's reason, since that tells a timeout from a caller
  // that gave up; only a TimeoutError counts as a failure then.
  const cause: unknown = signal?.aborted ? signal.reason : error
  const name = cause instanceof Error ? cause.name : ''
  if (name === 'AbortError' || (signal?.aborted && name !== 'TimeoutError')) return undefined
  return connectionFailure(cause) === 'timeout' ? 'NETWORK_TIMEOUT' : 'NETWORK_FAILURE'
}

/** The path without the identifiers in it. */
function diagnosticPath(address: string): string {
  if (!URL.canParse(address)) return '/'
  // A segment of 24 or more characters becomes :id, so /api/error-logs/ followed by a 36-character
  // UUID and /bundle gives /api/error-logs/:id/bundle. The query is not in pathname and goes too.
  return new URL(address).pathname.replace(/(?<=\/)[\w.:@-]{24,}(?=\/|$)/gu, ':id')
}
