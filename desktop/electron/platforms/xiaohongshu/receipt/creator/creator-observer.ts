/*
 * Picks the GETs that concern one note out of the page's network events, gives each to a
 * CreatorRequest and keeps one result per kind. The ready promise must resolve to true before
 * beginPhase can succeed, and events are ignored until a phase has begun. The newest request of a
 * kind is the one that may write its result, and the requests of a phase must share one document.
 * A navigation away from that document resets the results, while stop ends the observer for good.
 * Callers poll snapshot, which checks the page again before it reports.
 */
import type { WebContents } from 'electron'
import { DebuggerTap, DURABLE_BODIES, type ProtocolRecord } from '../../../kit/debugger-tap.ts'
import { isProtocolId, isSameDocument, type BoundDocument } from '../../shared/main-document.ts'
import { readExpectation, type XiaohongshuCreatorExpectation } from '../../shared/note-identity.ts'
import { frozen, ownValue } from '../../shared/plain-data.ts'
import { COMMAND_LIMIT_MS } from '../../shared/time-limits.ts'
import {
  findRequestKind,
  isPageOfPhase,
  type CreatorKind,
  type CreatorPhase,
} from '../creator-addresses.ts'
import { noMatch, type XiaohongshuCreatorComparison } from './creator-comparison.ts'
import { CreatorRequest, type BindingDiagnostics } from './creator-request.ts'

/**
 * Counted per phase and only for requests of a known kind.
 */
const MAX_REQUESTS = 12

export const ALL_KINDS = ['posted', 'detail', 'bind'] as const
/**
 * Reasons that mean an answer may still come. overallReason passes over them in favour of a
 * definite failure.
 */
export const PENDING_REASONS = ['not-observed', 'request-pending']

const KINDS_OF_PHASE = { manager: ['posted'], edit: ['detail', 'bind'] } as const
/**
 * Shared as a starting value. Updates replace the binding with a new object, so this one isn't
 * changed by them.
 */
const UNBOUND: BindingDiagnostics = {
  kind: null,
  requestDocumentMatches: false,
  mainFrameMatches: false,
  loaderMatches: false,
  frameDocumentMatches: false,
  currentDocumentMatches: false,
}

type Results = Record<CreatorKind, XiaohongshuCreatorComparison>

/** Fixed words, counts and digests: safe to print. */
interface XiaohongshuCreatorObservation extends Results {
  /**
   * The current state, which turns false after a stop. The observer's ready promise keeps the
   * value it first settled with.
   */
  ready: boolean
  phase: CreatorPhase | null
  responseBodyReads: number
  reason: string
  bindingDiagnostics: BindingDiagnostics
}

export interface CreatorObserver {
  /** Whether the page's network can be heard. */
  readonly ready: Promise<boolean>
  /** Right before the phase's page is loaded. */
  beginPhase(next: CreatorPhase): boolean
  snapshot(): XiaohongshuCreatorObservation
  dispose(): void
}

/** Listens to what the creator centre's own pages ask about a note. It sends nothing to the platform. */
export function attachXiaohongshuCreatorObserver(
  contents: WebContents,
  expected: XiaohongshuCreatorExpectation,
): CreatorObserver {
  return new CreatorPageObserver(contents, expected)
}

class CreatorPageObserver implements CreatorObserver {
  readonly ready: Promise<boolean>

  private readonly page: WebContents
  private readonly expected: XiaohongshuCreatorExpectation | undefined
  /**
   * Holds the admitted requests of the phase by protocol id, including superseded ones, so that
   * their later events aren't taken for new requests.
   */
  private readonly requests = new Map<string, CreatorRequest>()
  /**
   * The newest request of each kind. An older one finds another in its place here and stays
   * silent.
   */
  private readonly latest = new Map<CreatorKind, CreatorRequest>()
  private readonly results: Results = {
    posted: noMatch('not-observed'),
    detail: noMatch('not-observed'),
    bind: noMatch('not-observed'),
  }
  private tap: DebuggerTap | undefined
  private isEnabled = false
  /**
   * Set once and never cleared. While it is set the observer can't be enabled again.
   */
  private stopReason: string | undefined
  private phase: CreatorPhase | null = null
  /**
   * The first confirmed document of the phase; a request from another one is refused.
   * cancelPending clears it.
   */
  private document: BoundDocument | undefined
  private binding = UNBOUND
  private requestCount = 0
  private responseBodyReads = 0

  constructor(page: WebContents, expected: XiaohongshuCreatorExpectation) {
    this.page = page
    this.expected = readExpectation(expected)
    // enable runs synchronously up to its first await and reads page and expected, so both must be
    // assigned before this call.
    this.ready = this.enable()
  }

  beginPhase(next: CreatorPhase): boolean {
    if (!this.isEnabled) return false
    this.cancelPending()
    this.requestCount = 0
    this.binding = UNBOUND
    this.phase = next
    // What the list has proved stays: the edit page doesn't ask for it again.
    const keepsPosted = next === 'edit' && this.results.posted.reason !== 'request-pending'
    // A posted result that was still pending is reset, because cancelPending has just dropped the
    // request that would have answered it. Any other posted result is kept on the way to edit, a
    // failure as well as a match.
    this.setResults('not-observed', keepsPosted ? KINDS_OF_PHASE.edit : ALL_KINDS)
    return true
  }

  snapshot(): XiaohongshuCreatorObservation {
    // The page may have gone or moved without an event having been handled yet, so the state is
    // brought up to date before it is copied.
    if (this.page.isDestroyed()) this.onDestroyed()
    else if (this.document && !this.shows(this.document.href)) this.loseDocument()
    return frozen({
      ready: this.isEnabled,
      phase: this.phase,
      ...this.results,
      responseBodyReads: this.responseBodyReads,
      reason: this.stopReason ?? this.overallReason(),
      bindingDiagnostics: this.binding,
    })
  }

  dispose(): void {
    this.stop('disposed')
  }

  /**
   * The handlers are arrow properties so that they keep this, and so that page.off gets the same
   * function that page.on was given.
   */
  private readonly onDestroyed = (): void => this.stop('contents-destroyed')

  private readonly onRendererGone = (): void => this.stop('renderer-gone')

  private readonly onNavigation = (navigation: {
    url: string
    isMainFrame?: boolean
    isSameDocument: boolean
  }): void => {
    const { url, isMainFrame, isSameDocument: isInPlace } = navigation
    // With nothing bound and nothing requested there is nothing to lose. This lets the page load
    // that follows beginPhase pass, since beginPhase empties both.
    if (isMainFrame === false || (!this.document && this.requests.size === 0)) return
    // An in-page navigation is harmless only if the event and the page both still show the bound
    // address. Before a document is bound, even an in-page navigation drops the pending requests.
    const staysPut = isInPlace && url === this.document?.href && this.shows(url)
    if (!staysPut) this.loseDocument()
  }

  private async enable(): Promise<boolean> {
    const { page } = this
    if (!this.expected) this.stop('expected-invalid')
    else if (page.isDestroyed() || !page.debugger.isAttached()) this.stop('debugger-unavailable')
    if (this.stopReason) return false

    const tap = new DebuggerTap(page, { commandMs: COMMAND_LIMIT_MS })
    this.tap = tap
    tap.listen((method, event, fromChild) => this.hear(tap, method, event, fromChild))
    tap.onDetach(() => this.stop('debugger-detached'))
    page.on('destroyed', this.onDestroyed)
    page.on('render-process-gone', this.onRendererGone)
    page.on('did-start-navigation', this.onNavigation)
    await tap.send('Network.enable', DURABLE_BODIES).catch(() => this.stop('network-unavailable'))
    // The page may have been destroyed or the debugger detached during the await. A plain true
    // here would undo that stop.
    this.isEnabled = !this.stopReason
    return this.isEnabled
  }

  private hear(tap: DebuggerTap, method: string, event: ProtocolRecord, fromChild: boolean): void {
    const { phase, expected } = this
    const { requestId } = event
    if (!phase || !expected || !isProtocolId(requestId)) return
    // Known ids are looked up before the method is checked, because a redirect arrives as another
    // requestWillBeSent under the same id.
    const known = this.requests.get(requestId)
    if (known) return known.hear(method, event, fromChild)

    if (method !== 'Network.requestWillBeSent' || ownValue(event.request, 'method') !== 'GET')
      return
    const address = String(ownValue(event.request, 'url'))
    const kind = findRequestKind(address, phase, expected.noteId)
    // The kind is tested first, so unrelated traffic doesn't use up the request limit.
    if (!kind || !this.admits(phase)) return
    const request: CreatorRequest = new CreatorRequest({
      kind,
      requestId,
      address,
      expected,
      page: this.page,
      send: (command, params) => {
        // Counts reads when they are sent, failed ones included, and isn't reset between phases.
        if (command === 'Network.getResponseBody') this.responseBodyReads += 1
        return tap.send(command, params)
      },
      counts: () => this.latest.get(kind) === request,
      bindDocument: (document) => isSameDocument(document, (this.document ??= document)),
      onBinding: (binding) => (this.binding = { ...this.binding, ...binding }),
      onResult: (result) => (this.results[kind] = result),
    })
    // Registration and the pending result must come before start. It can fail synchronously, and
    // its reason would be dropped if the request didn't count yet, or overwritten if
    // request-pending were set afterwards.
    this.requests.set(requestId, request)
    this.latest.set(kind, request)
    this.setResults('request-pending', [kind])
    const requestDocumentMatches = isPageOfPhase(event.documentURL, phase, expected.noteId)
    this.binding = { ...UNBOUND, kind, requestDocumentMatches }
    void request.start(event, fromChild, requestDocumentMatches)
  }

  /** A page that keeps asking is not the page that we know. */
  private admits(phase: CreatorPhase): boolean {
    this.requestCount += 1
    // The twelfth request still passes. The thirteenth drops all of them and marks the results,
    // leaving the posted one alone in the edit phase.
    if (this.requestCount <= MAX_REQUESTS) return true
    this.cancelPending()
    this.setResults('request-limit', phase === 'edit' ? KINDS_OF_PHASE.edit : ALL_KINDS)
    return false
  }

  /**
   * Not a pure test: if the address can't be read, the observer stops.
   */
  private shows(address: string): boolean {
    try {
      return this.page.getURL() === address
    } catch {
      this.stop('document-unavailable')
      return false
    }
  }

  private loseDocument(): void {
    // After a stop the results already carry its reason and must keep it.
    if (this.stopReason) return
    this.binding = { ...this.binding, currentDocumentMatches: false }
    this.cancelPending()
    // Resets all kinds, so a posted match kept from the manager phase is lost as well.
    this.setResults('document-changed')
  }

  private overallReason(): string {
    if (this.requestCount > MAX_REQUESTS) return 'request-limit'
    if (!this.isEnabled) return 'initializing'
    if (!this.phase) return 'not-begun'
    const open = KINDS_OF_PHASE[this.phase]
      .map((kind) => this.results[kind])
      .filter(({ matches }) => !matches)
    if (open.length === 0) return 'phase-matched'
    // With detail matched and bind still pending this gives waiting-response. If bind failed with
    // http-unconfirmed, that reason is given instead.
    return (
      open.find(({ reason }) => !PENDING_REASONS.includes(reason))?.reason ?? 'waiting-response'
    )
  }

  private setResults(reason: string, kinds: readonly CreatorKind[] = ALL_KINDS): void {
    for (const kind of kinds) this.results[kind] = noMatch(reason)
  }

  /** Late events and answers then find no request that counts. */
  private cancelPending(): void {
    // The results stay untouched here, so callers set their own reason afterwards.
    this.tap?.cancelPending()
    this.requests.clear()
    this.latest.clear()
    this.document = undefined
  }

  private stop(reason: string): void {
    // The first reason wins. A dispose after a crash still reports renderer-gone.
    if (this.stopReason) return
    this.stopReason = reason
    this.isEnabled = false
    this.cancelPending()
    this.setResults(reason)
    this.tap?.stop()
    this.page.off('destroyed', this.onDestroyed)
    this.page.off('render-process-gone', this.onRendererGone)
    this.page.off('did-start-navigation', this.onNavigation)
  }
}
