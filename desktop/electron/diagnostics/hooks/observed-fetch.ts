import type { HttpFetch, HttpInit } from '../../core/http.ts'
import { tokenDigest } from '../../core/login-scopes.ts'
import { currentOperation, type OperationContext } from '../../core/operation-context.ts'
import { connectionFailure } from '../../link/connection-failure.ts'
import {
  withConnectionInfo,
  type ClientInfo,
  type ConnectionHealth,
} from '../../link/connection-info.ts'
import type { DiagnosticsSessions } from '../diagnostics-sessions.ts'
import type { OperationReporter } from './operation-reporter.ts'

export interface ObservedFetchOptions {
  apiBase: string
  clientInfo: ClientInfo
  connection: (windowId: number, token: string) => ConnectionHealth | undefined
  sessions: Pick<DiagnosticsSessions, 'find'>
  reporter: Pick<OperationReporter, 'log' | 'report'>
  fetch: HttpFetch
}

/** The host's transport for the channels: tells when the service breaks down or can't be reached. */
export function createObservedFetch(options: ObservedFetchOptions): HttpFetch {
  const { reporter, fetch } = options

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
      const reply = await fetch(url, withConnection(options, url, init, operation))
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
  const cause: unknown = signal?.aborted ? signal.reason : error
  const name = cause instanceof Error ? cause.name : ''
  if (name === 'AbortError' || (signal?.aborted && name !== 'TimeoutError')) return undefined
  return connectionFailure(cause) === 'timeout' ? 'NETWORK_TIMEOUT' : 'NETWORK_FAILURE'
}

/** Tells the service how the connection of the window does, if the request is made under its login. */
function withConnection(
  { apiBase, clientInfo, connection, sessions }: ObservedFetchOptions,
  address: string,
  init: HttpInit | undefined,
  operation: OperationContext | undefined,
): HttpInit | undefined {
  try {
    const url = new URL(address)
    if (url.origin !== new URL(apiBase).origin || !url.pathname.startsWith('/api/')) return init
    const headers = withConnectionInfo(init?.headers, clientInfo, (token) => {
      const digest = tokenDigest(token)
      const own = digest !== null && operation?.tokenDigest === digest && sessions.find(operation)
      return own ? connection(own.windowId, own.token) : undefined
    })
    return { ...init, headers }
  } catch {
    return init
  }
}

/** The path without the identifiers in it. */
function diagnosticPath(address: string): string {
  if (!URL.canParse(address)) return '/'
  return new URL(address).pathname.replace(/(?<=\/)[\w.:@-]{24,}(?=\/|$)/gu, ':id')
}
