/*
 * Follows one GET from its sending to the comparison of its body. start checks where the request
 * came from and confirms its frame, while hear takes the later network events under the same id.
 * The confirmed frame, the response and the end of loading are collected in awaited, and the last
 * to arrive triggers the read. Outcomes leave through onResult, and a failure is final for the
 * request. The owner decides through counts whether the request may still report, which is asked
 * again after each await.
 */
import type { WebContents } from 'electron'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { bodyText, type BodyFault } from '../../../kit/body-text.ts'
import { TapError, type DebuggerTap, type ProtocolRecord } from '../../../kit/debugger-tap.ts'
import { isScripted } from '../../shared/document-events.ts'
import {
  findMainDocument,
  isProtocolId,
  isSameDocument,
  type BoundDocument,
} from '../../shared/main-document.ts'
import type { XiaohongshuCreatorExpectation } from '../../shared/note-identity.ts'
import { must, reasonOf, refuse } from '../../shared/refused.ts'
import { MAX_BYTES } from '../../shared/strict-json.ts'
import type { CreatorKind } from '../creator-addresses.ts'
import {
  compareXiaohongshuCreatorResponse,
  noMatch,
  type XiaohongshuCreatorComparison,
} from './creator-comparison.ts'
import { sanitizeXiaohongshuCreatorImageIdentityDiagnostics } from './image-identity.ts'

/**
 * The Record type makes the compiler demand a reason for each fault that bodyText can name.
 */
const BODY_REASONS: Record<BodyFault, string> = {
  shape: 'response-body-invalid',
  base64: 'response-body-invalid',
  limit: 'response-body-limit',
  utf8: 'response-read-failed',
}

/** Which of the ties between the last examined request and its page have held. */
export interface BindingDiagnostics {
  kind: CreatorKind | null
  requestDocumentMatches: boolean
  mainFrameMatches: boolean
  loaderMatches: boolean
  frameDocumentMatches: boolean
  currentDocumentMatches: boolean
}

export interface CreatorRequestOptions {
  kind: CreatorKind
  requestId: string
  address: string
  expected: XiaohongshuCreatorExpectation
  page: Pick<WebContents, 'getURL'>
  send: DebuggerTap['send']
  /** False once a newer request of its kind has come, or its phase has ended. */
  counts: () => boolean
  /** Whether this is the one document of the phase. The first that is offered becomes it. */
  bindDocument: (document: BoundDocument) => boolean
  /**
   * Carries only the ties just examined; the receiver merges them into the rest.
   */
  onBinding: (binding: Partial<BindingDiagnostics>) => void
  onResult: (result: XiaohongshuCreatorComparison) => void
}

/** One GET of a creator page. Its body is compared only when it surely is the platform's fresh answer to that page. */
export class CreatorRequest {
  private readonly options: CreatorRequestOptions
  /**
   * Set by start once the origin checks have passed, before it waits for the frame tree, so events
   * heard meanwhile can be compared with it.
   */
  private document: BoundDocument | undefined
  private readonly awaited = new Set(['frame', 'response', 'end'])
  private hasFailed = false

  constructor(options: CreatorRequestOptions) {
    this.options = options
  }

  async start(event: ProtocolRecord, fromChild: boolean, isOnPage: boolean): Promise<void> {
    const { frameId, loaderId, documentURL } = event
    try {
      must(!fromChild, 'foreign-session')
      must(!event.redirectResponse, 'request-redirected')
      must(isOnPage && isScripted(event), 'request-document-mismatch')
      must(isProtocolId(frameId) && isProtocolId(loaderId), 'request-document-mismatch')
      this.document = { frameId, loaderId, href: String(documentURL) }
      await this.confirmFrame(this.document)
    } catch (error) {
      this.fail(reasonOf(error, 'frame-unconfirmed'))
    }
  }

  hear(method: string, event: ProtocolRecord, fromChild: boolean): void {
    try {
      // A repeated event under this id matters only as a redirect. Without redirectResponse it has
      // no effect.
      if (method === 'Network.requestWillBeSent')
        return must(!event.redirectResponse, 'request-redirected')
      must(!fromChild, 'foreign-session')
      must(method !== 'Network.requestServedFromCache', 'cached-response')
      if (method === 'Network.loadingFailed')
        refuse(event.canceled ? 'request-cancelled' : 'request-failed')
      // isLive can itself fail the request when the page has moved, in which case the event is
      // dropped.
      if (method === 'Network.responseReceived' && this.isLive()) this.hearResponse(event)
      if (method === 'Network.loadingFinished' && this.isLive()) this.arrive('end')
    } catch (error) {
      this.fail(reasonOf(error, 'event-invalid'))
    }
  }

  private async confirmFrame(document: BoundDocument): Promise<void> {
    const { send, onBinding, bindDocument } = this.options
    const main = findMainDocument(await send('Page.getFrameTree'))
    // A newer request or another phase may have come during the await, and this one must then
    // leave the binding alone.
    if (!this.isLive()) return
    const frameDocumentMatches = isSameDocument(document, main)
    // Reported before the checks below, so that a refusal shows which tie broke.
    // currentDocumentMatches is true because isLive has just compared the page's address.
    onBinding({
      mainFrameMatches: main?.frameId === document.frameId,
      loaderMatches: main?.loaderId === document.loaderId,
      frameDocumentMatches,
      currentDocumentMatches: true,
    })
    must(frameDocumentMatches, 'request-frame-mismatch')
    // Offered only after the frame check, so an unconfirmed document can't become the one of the
    // phase.
    must(bindDocument(document), 'document-changed')
    this.arrive('frame')
  }

  private hearResponse(event: ProtocolRecord): void {
    const { document } = this
    // Ids missing from the event fall back to the request's own and so count as equal; ids that
    // are present must agree.
    const { response, frameId = document?.frameId, loaderId = document?.loaderId } = event
    must(
      frameId === document?.frameId && loaderId === document?.loaderId,
      'response-frame-mismatch',
    )
    must(isRecord(response), 'event-invalid')
    must(response.url === this.options.address, 'response-url-mismatch')
    must(
      !response.fromDiskCache && !response.fromPrefetchCache && !response.fromServiceWorker,
      'cached-response',
    )
    must(isWhole(response.status, 200, 299), 'http-unconfirmed')
    this.arrive('response')
  }

  /** The three come in any order, and the last of them starts the one read. */
  private arrive(step: string): void {
    // delete gives false for a step already seen, so a repeated event can't start a second read.
    // If response and end come first, the read starts when frame arrives.
    if (this.awaited.delete(step) && this.awaited.size === 0) void this.compareBody()
  }

  private async compareBody(): Promise<void> {
    const { kind, requestId, expected, send, onResult } = this.options
    try {
      const answer = await send('Network.getResponseBody', { requestId })
      // The body took time to arrive, so the page and the request are checked again before it is
      // compared.
      if (!this.isLive()) return
      const { text, fault } = bodyText(answer, MAX_BYTES)
      if (fault) refuse(BODY_REASONS[fault])
      // The diagnostics are taken out and put back only if the sanitizer accepts them. Rejected
      // ones disappear without changing the verdict.
      const { imageIdentityDiagnostics: differences, ...result } =
        compareXiaohongshuCreatorResponse(kind === 'bind' ? 'business-bind' : kind, text, expected)
      const imageIdentityDiagnostics =
        sanitizeXiaohongshuCreatorImageIdentityDiagnostics(differences)
      onResult({ ...result, ...(imageIdentityDiagnostics && { imageIdentityDiagnostics }) })
    } catch (error) {
      // A timed-out command gets its own fallback reason, to tell a slow answer from a failed
      // read.
      const isLate = error instanceof TapError && error.reason === 'command-timeout'
      this.fail(reasonOf(error, isLate ? 'response-timeout' : 'response-read-failed'))
    }
  }

  private isLive(): boolean {
    const { page, counts } = this.options
    // Tested before the address, so a superseded request neither reads the page nor reports that
    // it changed.
    if (this.hasFailed || !counts()) return false
    try {
      if (page.getURL() !== this.document?.href) this.fail('document-changed')
    } catch {
      this.fail('document-unavailable')
    }
    return !this.hasFailed
  }

  private fail(reason: string): void {
    // Only the first failure of a request that still counts is reported. The flag is set either
    // way, so a superseded request that fails stays dead.
    if (!this.hasFailed && this.options.counts()) this.options.onResult(noMatch(reason))
    this.hasFailed = true
  }
}
