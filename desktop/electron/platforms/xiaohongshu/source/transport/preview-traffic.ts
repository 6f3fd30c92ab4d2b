import { isRecord } from '#bridge/shapes.ts'
import { assetKey } from '../../shared/asset-key.ts'
import {
  boundedCount,
  RequestLog,
  responseOf,
  type ObserverState,
  type RequestRow,
} from './request-log.ts'

const PREVIEW_ERRORS = ['ERR_BLOCKED_BY_ORB']
const PROTOCOLS = ['h2', 'h3', 'http/1.1', 'http/1.0']

interface PreviewFacts {
  protocol: string
  mimeClass: 'image' | 'html' | 'other' | 'unknown'
  fromCache: boolean | null
  fromServiceWorker: boolean | null
}

export interface PreviewSnapshot {
  schema: 'xhs-preview-transport/v1'
  observer: ObserverState
  documentOrdinal: number
  droppedRequests: number
  requests: (RequestRow & PreviewFacts)[]
}

const UNANSWERED: PreviewFacts = {
  protocol: 'unknown',
  mimeClass: 'unknown',
  fromCache: null,
  fromServiceWorker: null,
}

/** The current document's requests for the platform's copies of its images. */
export class PreviewTraffic {
  private readonly now: () => number
  private log: RequestLog<PreviewFacts>
  private documentOrdinal = 1

  constructor(now: () => number) {
    this.now = now
    this.log = new RequestLog(now, PREVIEW_ERRORS)
  }

  documentChanged(): void {
    this.documentOrdinal += 1
    this.log = new RequestLog(this.now, PREVIEW_ERRORS)
  }

  /** True when the event began a preview's request. */
  observe(requestId: string, method: string, event: Record<string, unknown>): boolean {
    const row = this.log.follow(requestId, method, event)
    const response = responseOf(event)
    if (row && response) Object.assign(row, responseFacts(response, row))
    if (row && method === 'Network.requestServedFromCache') row.fromCache = true

    if (method !== 'Network.requestWillBeSent' || this.log.tracks(requestId)) return false
    // The later hops of a request that an earlier document made are none of this one's.
    if ((event.redirectResponse && !row) || !isPreviewRequest(event)) return false
    this.log.start(requestId, UNANSWERED)
    return true
  }

  snapshot(observer: ObserverState): PreviewSnapshot {
    return {
      schema: 'xhs-preview-transport/v1',
      observer,
      documentOrdinal: boundedCount(this.documentOrdinal),
      droppedRequests: this.log.droppedRequests,
      requests: this.log.snapshot(),
    }
  }

  stop(): void {
    this.log.stop()
  }
}

function isPreviewRequest({ type, request }: Record<string, unknown>): boolean {
  const isGet = type === 'Image' && isRecord(request) && request.method === 'GET'
  return isGet && assetKey(request.url, 'preview') !== ''
}

function responseFacts(response: Record<string, unknown>, known: PreviewFacts): PreviewFacts {
  const { fromDiskCache, fromPrefetchCache, fromServiceWorker } = response
  const caches = [fromDiskCache, fromPrefetchCache].filter((flag) => typeof flag === 'boolean')
  return {
    protocol: PROTOCOLS.find((protocol) => protocol === response.protocol) ?? 'unknown',
    mimeClass: mimeClassOf(response.mimeType),
    fromCache: known.fromCache || (caches.length > 0 ? caches.includes(true) : null),
    fromServiceWorker: typeof fromServiceWorker === 'boolean' ? fromServiceWorker : null,
  }
}

function mimeClassOf(mimeType: unknown): PreviewFacts['mimeClass'] {
  const type = typeof mimeType === 'string' && mimeType.replace(/;.*/su, '').trim().toLowerCase()
  if (!type) return 'unknown'
  if (/^image\/[a-z\d.+-]+$/u.test(type)) return 'image'
  return type === 'text/html' || type === 'application/xhtml+xml' ? 'html' : 'other'
}
