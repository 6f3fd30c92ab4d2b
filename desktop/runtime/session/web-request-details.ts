import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { frames } from '../windows/contents-registry.ts'
import { groupHeaders, type HeaderEntry } from '../net/headers.ts'
import { toHost } from './scheme.ts'
import type { RequestDetails } from './web-request.ts'

interface PageRequest {
  /** The browser's id, which stays the same through redirects. */
  networkId?: string
  request: Protocol.Network.Request
  type?: Protocol.Network.ResourceType
  frameId?: string
}

let lastId = 0
const ids = new Map<string, number>()

/** What every `webRequest` event says about a request that a page makes. */
export function describeRequest({
  networkId,
  request,
  type,
  frameId,
}: PageRequest): RequestDetails {
  const owner = frames.get(frameId ?? '')
  return {
    id: idOf(networkId),
    url: toHost(request.url),
    method: request.method,
    resourceType:
      type === 'Document'
        ? owner?.isMainFrame
          ? 'mainFrame'
          : 'subFrame'
        : (TYPES[type ?? 'Other'] ?? 'other'),
    referrer: toHost(request.headers['Referer'] ?? ''),
    timestamp: Date.now(),
    ...(owner
      ? {
          webContentsId: owner.contents.id,
          webContents: owner.contents as unknown as Electron.WebContents,
          frame: owner.frame,
        }
      : {}),
  }
}

/** What every event about an answer says of it. */
export function describeReply({
  statusCode,
  statusMessage,
  headers,
}: {
  statusCode: number
  statusMessage: string
  headers: readonly HeaderEntry[]
}) {
  return {
    statusCode,
    statusLine: `HTTP/1.1 ${statusCode} ${statusMessage}`.trim(),
    responseHeaders: groupHeaders(headers),
  }
}

export function nextRequestId(): number {
  return ++lastId
}

/** Says that a request has ended. */
export function forgetRequest(networkId: string): void {
  ids.delete(networkId)
}

function idOf(networkId: string | undefined): number {
  if (networkId === undefined) return nextRequestId()
  const id = ids.get(networkId) ?? nextRequestId()
  ids.set(networkId, id)
  return id
}

const TYPES: Partial<Record<Protocol.Network.ResourceType, RequestDetails['resourceType']>> = {
  Stylesheet: 'stylesheet',
  Image: 'image',
  Media: 'media',
  Font: 'font',
  Script: 'script',
  TextTrack: 'media',
  XHR: 'xhr',
  Fetch: 'xhr',
  EventSource: 'xhr',
  Preflight: 'xhr',
  WebSocket: 'webSocket',
  Ping: 'ping',
  CSPViolationReport: 'cspReport',
}
