import type { ProtocolRecord } from '../../kit/debugger-tap.ts'
import { assetKey } from '../shared/asset-key.ts'
import { isFromDocument, isScripted } from '../shared/document-events.ts'
import { isProtocolId, type BoundDocument } from '../shared/main-document.ts'
import { ownValue } from '../shared/plain-data.ts'

const MAX_DOWNLOADS = 96
const DATA_TYPE = /^application\/json *(?:;|$)/iu
const IMAGE_TYPE = /^image\/(?:jpeg|png|webp) *(?:;|$)/iu

interface Download {
  url: unknown
  status?: number
  isImage: boolean
  /** An answer of the platform's interface, which goes on talking while it stores the cards. */
  isData: boolean
  hasFinished: boolean
  hasFailed: boolean
}

/**
 * What a document's scripts download from the platform's image hosts. The page may ask for a card
 * before we have read the answer that names it, so all are noted and matched later.
 */
export class CardDownloads {
  /** One download too many to note: it may have been a card's second. */
  hasOverflowed = false
  private readonly downloads = new Map<unknown, Download>()

  observe(method: string, params: ProtocolRecord, frame: BoundDocument): void {
    if (method === 'Network.requestWillBeSent') return this.noteRequest(params, frame)
    const download = this.downloads.get(params.requestId)
    if (!download) return
    if (method === 'Network.responseReceived') noteResponse(download, params, frame)
    if (method === 'Network.loadingFinished') download.hasFinished = true
    if (method === 'Network.loadingFailed') download.hasFailed = true
  }

  count(addresses: readonly string[]): Record<'completed' | 'failed' | 'pending', number> {
    const counts = { completed: 0, failed: 0, pending: 0 }
    for (const address of addresses) counts[this.stateOf(address)] += 1
    return counts
  }

  private stateOf(address: string): 'completed' | 'failed' | 'pending' {
    const [download, second] = [...this.downloads.values()].filter(({ url }) => url === address)
    if (!download) return 'pending'
    // Of two downloads nobody could tell which one the form shows.
    if (second || download.hasFailed || (download.status ?? 200) !== 200) return 'failed'
    return download.hasFinished && download.isImage ? 'completed' : 'pending'
  }

  private noteRequest(params: ProtocolRecord, frame: BoundDocument): void {
    const { request, requestId, redirectResponse } = params
    const isOurs = isScripted(params) && isFromDocument(params, frame) && isProtocolId(requestId)
    if (!isOurs || ownValue(request, 'method') !== 'GET') return
    const redirected = this.downloads.get(requestId)
    const url = ownValue(request, 'url')
    if (redirected) {
      redirected.hasFailed = true
    } else if (assetKey(url, 'card')) {
      const possibleCards = [...this.downloads.values()].filter(({ isData }) => !isData)
      this.hasOverflowed ||= possibleCards.length >= MAX_DOWNLOADS
      if (this.hasOverflowed) return
      const hasFailed = Boolean(redirectResponse)
      const unanswered = { isImage: false, isData: false, hasFinished: false }
      this.downloads.set(requestId, { url, ...unanswered, hasFailed })
    }
  }
}

function noteResponse(download: Download, params: ProtocolRecord, frame: BoundDocument): void {
  const { response } = params
  const isItsOwn = isFromDocument(params, frame) && ownValue(response, 'url') === download.url
  if (!isItsOwn || download.status !== undefined) download.hasFailed = true
  const status = ownValue(response, 'status')
  download.status = Number.isInteger(status) ? Number(status) : 0
  const type = String(ownValue(response, 'mimeType'))
  download.isImage = IMAGE_TYPE.test(type)
  download.isData = DATA_TYPE.test(type)
}
