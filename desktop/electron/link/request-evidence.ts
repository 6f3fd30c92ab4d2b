import type { Session } from 'electron'
import { rendererPath } from '../core/console-address.ts'
import type { HttpFetch, HttpInit } from '../core/http.ts'
import {
  DESKTOP_INFO_HEADER,
  withConnectionInfo,
  type ClientInfo,
  type ConnectionHealth,
} from './connection-info.ts'

export interface RequestEvidenceOptions {
  apiBase: string
  clientInfo: ClientInfo
  /**
   * The health of the connection that holds the token: that of the given window, or without one of
   * whichever window has the token.
   */
  connection: (windowId: number | undefined, token: string) => ConnectionHealth | undefined
  fetch: HttpFetch
}

export interface RequestEvidence {
  /** The host's transport to the service. */
  fetch: HttpFetch
  /** Covers what the console's windows ask of the service by themselves. */
  install: (session: Pick<Session, 'webRequest'>, allowedSenders: ReadonlySet<number>) => void
}

/**
 * Tells the service with every API request which build asks and how its connection does, so that it
 * learns of a failing connection while it fails. No request ever fails or waits for this.
 */
export function createDesktopRequestEvidence(options: RequestEvidenceOptions): RequestEvidence {
  const { apiBase, clientInfo, connection, fetch } = options
  const { origin } = new URL(apiBase)

  /** The new headers of a request, or undefined where it goes out as it is. */
  function mark(
    address: string,
    given: HttpInit['headers'],
    windowId?: number,
  ): Headers | undefined {
    try {
      const url = new URL(address)
      if (url.origin !== origin) return undefined
      if (isApiPath(url.pathname)) {
        return withConnectionInfo(given, clientInfo, (token) => connection(windowId, token))
      }
      // Nobody but the host speaks for it.
      const headers = new Headers(given)
      headers.delete(DESKTOP_INFO_HEADER)
      return headers
    } catch {
      return undefined
    }
  }

  return {
    fetch(url, init) {
      const headers = mark(url, init?.headers)
      return fetch(url, headers ? { ...init, headers } : init)
    },
    install(session, allowedSenders) {
      const requests = { urls: [`${origin}/*`] }
      session.webRequest.onBeforeSendHeaders(requests, (details, answer) => {
        const { url, webContentsId, requestHeaders } = details
        const fromConsole = webContentsId !== undefined && allowedSenders.has(webContentsId)
        const headers = fromConsole && mark(url, requestHeaders, webContentsId)
        answer(headers ? { requestHeaders: Object.fromEntries(headers) } : {})
      })
    },
  }
}

function isApiPath(pathname: string): boolean {
  try {
    const path = rendererPath(pathname)
    return path !== null && (path === '/api' || path.startsWith('/api/'))
  } catch {
    return false
  }
}
