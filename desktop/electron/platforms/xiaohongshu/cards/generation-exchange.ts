/*
 * Follows the single generation request through the debugger's network events, from request to
 * answer to finished body. Events go into `observe`, which passes over unrelated traffic and
 * returns the next stage only when an event moves the exchange on. After 'reading-response' the
 * caller fetches the body and hands it to `acceptBody`. What breaks the order is refused by a
 * throw that carries the reason. The fields filled on the way, `requestId` and `httpStatus` above
 * all, also mark which steps are done.
 */
import { isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { bodyText } from '../../kit/body-text.ts'
import type { ProtocolRecord } from '../../kit/debugger-tap.ts'
import { isFromDocument, isScripted } from '../shared/document-events.ts'
import { isProtocolId, type BoundDocument } from '../shared/main-document.ts'
import { ownValue } from '../shared/plain-data.ts'
import { must, refuse } from '../shared/refused.ts'
import { summarize, type XiaohongshuGenerationProjection } from './body-projection.ts'
import { MAX_BODY } from './bounded-json.ts'
import { imageShapes, type ImageShape } from './image-shapes.ts'

/** Character for character: no other address is the generation, however close. */
export const GENERATION_URL = `https://${XIAOHONGSHU.apiHost}/web_api/sns/v6/creator/long_text/article/images?_proxy_timeout=600000`

const MAX_FOREIGN = 9999

type ExchangeProgress = 'request-seen' | 'response-seen' | 'reading-response'

/** The one request for the cards and its answer. Whatever doesn't fit that story is refused. */
export class GenerationExchange {
  /**
   * Set once and never cleared, so a later generation request of the same document is told apart
   * as a duplicate even after the answer is complete.
   */
  requestId?: string
  httpStatus?: number
  ignoredForeign = 0
  request?: XiaohongshuGenerationProjection
  response?: XiaohongshuGenerationProjection
  sourceImageShapes: readonly ImageShape[] = []
  /** The article itself. The observer drops it as soon as it can. */
  requestBody?: string
  private hasFinished = false

  /** Tells when the event has taken the exchange a step further. `frame` is absent until it is bound. */
  observe(
    method: string,
    params: ProtocolRecord,
    frame?: BoundDocument,
  ): ExchangeProgress | undefined {
    const isHeld = this.requestId !== undefined && params.requestId === this.requestId
    if (method === 'Network.requestWillBeSent') {
      // The protocol keeps the request ID across a redirect, so a held ID seen again with
      // `redirectResponse` is a redirect, and without it a repeat.
      must(!isHeld, params.redirectResponse ? 'redirect' : 'duplicate-request')
      return this.acceptRequest(params, frame)
    }
    if (!isHeld || !frame) return undefined
    must(method !== 'Network.loadingFailed', 'network-failed')
    if (method === 'Network.responseReceived') return this.acceptResponse(params, frame)
    // A repeated finish is passed over instead of refused, so the body is read once.
    if (method !== 'Network.loadingFinished' || this.hasFinished) return undefined
    must(this.httpStatus !== undefined, 'event-order-invalid')
    this.hasFinished = true
    return 'reading-response'
  }

  /** The text in the answer to `Network.getResponseBody`. */
  acceptBody(answer: ProtocolRecord): string {
    const { text, fault } = bodyText(answer, MAX_BODY)
    if (text === undefined) refuse(bodyFailure(fault, answer))
    this.response = summarize(text)
    mustBeProjected(this.response, 'response')
    return text
  }

  private acceptRequest(
    params: ProtocolRecord,
    frame?: BoundDocument,
  ): ExchangeProgress | undefined {
    const { url, method, postData } = membersOf(params.request)
    if (url !== GENERATION_URL || method !== 'POST') return undefined
    must(frame, 'request-before-ready')
    // The frame is compared before the loader: a request of another frame is merely counted, while
    // one of this frame under another loader belongs to another document and is refused.
    if (params.frameId !== frame.frameId) {
      this.ignoredForeign = Math.min(this.ignoredForeign + 1, MAX_FOREIGN)
      return undefined
    }
    must(params.loaderId === frame.loaderId, 'document-mismatch')
    must(isScripted(params) && isProtocolId(params.requestId), 'event-invalid')
    must(!params.redirectResponse, 'redirect')
    must(this.requestId === undefined, 'duplicate-request')
    this.requestId = params.requestId
    must(typeof postData === 'string', 'body-format-invalid')
    this.request = summarize(postData)
    mustBeProjected(this.request, 'request')
    this.sourceImageShapes = imageShapes(postData)
    this.requestBody = postData
    return 'request-seen'
  }

  private acceptResponse(params: ProtocolRecord, frame: BoundDocument): ExchangeProgress {
    must(this.httpStatus === undefined, 'duplicate-response')
    must(isFromDocument(params, frame), 'document-mismatch')
    must(ownValue(params.response, 'url') === GENERATION_URL, 'redirect')
    const status = ownValue(params.response, 'status')
    // Error statuses are accepted here, so a 500 still has its body read; the observer tells
    // success from failure at the end.
    must(isWhole(status, 100, 599), 'event-invalid')
    this.httpStatus = status
    return 'response-seen'
  }
}

/** A projection that stopped at its limits will do: the receipt reads the whole body by itself. */
function mustBeProjected(
  body: XiaohongshuGenerationProjection,
  side: 'request' | 'response',
): void {
  const isRequest = side === 'request'
  must(body.parsed, isRequest ? 'request-json-invalid' : 'response-json-invalid')
  must(
    body.reason !== 'schema-invalid',
    isRequest ? 'request-schema-limit' : 'response-schema-limit',
  )
}

/**
 * The shape of the answer is judged first, then the fault. Base64 'e31=' decodes to two bytes but
 * leaves spare bits set, which gives 'base64-invalid'. Plain text with a fault other than 'utf8'
 * or 'base64' gives 'body-limit' without being measured, while base64 text has its decoded length
 * compared with `MAX_BODY`.
 */
function bodyFailure(fault: string | undefined, { body, base64Encoded }: ProtocolRecord): string {
  if (typeof body !== 'string' || typeof base64Encoded !== 'boolean') return 'body-format-invalid'
  if (fault === 'utf8') return base64Encoded ? 'body-encoding-invalid' : 'body-format-invalid'
  const isTooLong = !base64Encoded || Buffer.byteLength(body, 'base64') > MAX_BODY
  return fault === 'base64' || !isTooLong ? 'base64-invalid' : 'body-limit'
}
