import { isRevision } from '#bridge/identifiers.ts'
import type { HttpInit } from '../core/http.ts'
import type { ConnectionReason } from './connection-failure.ts'

/** The login on whose behalf a window is connected. */
export interface LinkedLogin {
  ownerId: string
  token: string
}

/** How one window's control channel does. */
export interface ControlHealth {
  state: 'connecting' | 'authenticating' | 'connected' | 'retrying' | 'stopped'
  /** Connections tried since the window was bound. */
  attempt: number
  /** Failures in a row; 0 while connected. */
  failureCount: number
  lastAttemptAt?: string
  lastConnectedAt?: string
  lastMessageAt?: string
  lastFailureAt?: string
  retryAt?: string
  reason?: ConnectionReason
  failurePhase?: 'connecting' | 'authenticating' | 'connected'
  closeCode?: number
}

/** How one window's heartbeat does. */
export interface HeartbeatHealth {
  state: 'pending' | 'ok' | 'unregistered' | 'retrying'
  attempt: number
  failureCount: number
  lastAttemptAt?: string
  lastSuccessAt?: string
  lastFailureAt?: string
  retryAt?: string
  reason?: ConnectionReason
  failurePhase?: 'request' | 'ack'
  httpStatus?: number
}

/** The service keeps no higher counts. */
export const MAX_COUNT = 1_000_000

export interface ConnectionHealth {
  control?: ControlHealth
  heartbeat?: HeartbeatHealth
}

/** This build and the computer that it runs on. */
export interface ClientInfo {
  appVersion?: string
  electronVersion?: string
  chromeVersion?: string
  nodeVersion?: string
  platform?: string
  arch?: string
  packaged?: boolean
  buildRevision?: string
}

export const DESKTOP_INFO_HEADER = 'X-VYR-Desktop-Info'

/** Tells the service which build asks and how the connection of its window does. */
export function desktopConnectionHeaders(
  { buildRevision }: Pick<ClientInfo, 'buildRevision'>,
  connection?: ConnectionHealth,
): Record<typeof DESKTOP_INFO_HEADER, string> {
  const info = {
    schema: 1,
    buildRevision: isRevision(buildRevision) ? buildRevision : 'unknown',
    connection,
  }
  return { [DESKTOP_INFO_HEADER]: JSON.stringify(info) }
}

/**
 * A request's headers with this info in place of any that it had. The health is that of the connection
 * that belongs to the request's login.
 */
export function withConnectionInfo(
  given: HttpInit['headers'],
  clientInfo: Pick<ClientInfo, 'buildRevision'>,
  connectionOf: (token: string) => ConnectionHealth | undefined,
): Headers {
  const headers = new Headers(given)
  const token = /^Bearer (.+)$/u.exec(headers.get('authorization') ?? '')?.[1]
  const info = desktopConnectionHeaders(clientInfo, token ? connectionOf(token) : undefined)
  headers.set(DESKTOP_INFO_HEADER, info[DESKTOP_INFO_HEADER])
  return headers
}
