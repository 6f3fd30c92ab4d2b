/** What the observer of the one publish request hands out, and the only words in which it speaks. */
import type { PostedCard, RequestDiagnostics, SemanticReason } from './note-request.ts'
import type { ResponseSchema } from './note-response.ts'

export const SNAPSHOT_SCHEMA = 'xhs-publication-observer/v1'
export const MAX_COUNT = 9999

export const OBSERVER_STATUSES = [
  'unavailable',
  'observing',
  'navigation-closed',
  'detached',
  'closed',
] as const

export const OBSERVER_STAGES = [
  'idle',
  'initializing',
  'observing',
  'request-seen',
  'response-seen',
  'reading-response',
  'complete',
  'historical-complete',
  'failed',
] as const

export const SEMANTIC_REASONS = [
  'request-fields-mismatch',
  'request-card-count-mismatch',
  'request-trace-mismatch',
  'request-declaration-mismatch',
] as const

export const OBSERVER_REASONS = [
  ...SEMANTIC_REASONS,
  ...`not-begun reading-frame waiting-request waiting-response waiting-finish waiting-body
    business-unconfirmed response-verified-candidate response-verified-id-unconfirmed
    completed-before-navigation begin-consumed begin-invalid observer-unavailable frame-timeout
    main-frame-invalid main-frame-unavailable observation-timeout intent-mismatch debugger-detached
    contents-destroyed disposed navigation document-unavailable cancelled redirect duplicate-request
    foreign-frame request-before-ready document-mismatch event-invalid duplicate-response http-failed
    event-order-invalid network-failed request-json-invalid request-shape-invalid
    request-image-invalid request-trace-invalid request-declaration-invalid response-json-invalid
    response-shape-invalid response-body-invalid response-timeout response-read-failed`.split(
    /\s+/u,
  ),
]

export type ObserverStatus = (typeof OBSERVER_STATUSES)[number]
export type ObserverStage = (typeof OBSERVER_STAGES)[number]

/** What the publish request must carry. */
export interface ExpectedPost {
  nonce: string
  title: string
  caption: string
  cardCount: number
  declareAI: boolean
}

export interface PublicationObserver {
  /** Binds the page's present document. Only the first call counts. */
  begin(expected: ExpectedPost): Promise<{ started: boolean; reason: string }>
  /** The click of this nonce has been made, or a person may make it now. The page may have left. */
  acceptIntent(nonce: string): XiaohongshuPublicationSnapshot
  snapshot(): XiaohongshuPublicationSnapshot
  getResult(): XiaohongshuPublicationResult | null
  getReadbackCandidate(): XiaohongshuReadbackCandidate | null
  dispose(): void
}

/** It names the note and its files, and is never logged. */
interface ObservedPost {
  nonce: string
  intentConfirmed: true
  responseVerified: boolean
  /** The platform's answer is no receipt: only the creator centre gives one. */
  receiptVerified: false
  /** It was kept from a document that the page has left. */
  historical: boolean
  currentDocument: boolean
  postedIds: readonly string[]
  cards: readonly PostedCard[]
  candidateId: string | null
  responseSchema: ResponseSchema
}

export interface XiaohongshuPublicationResult extends ObservedPost {
  requestVerified: true
}

/** A request that differed only in its texts. It locates the note, and proves nothing of it. */
export interface XiaohongshuReadbackCandidate extends ObservedPost {
  onlyTextMismatch: true
  requestVerified: false
  requestImagesVerified: true
  requestDeclarationVerified: true
}

export type PublicationObservation = XiaohongshuPublicationResult | XiaohongshuReadbackCandidate

/** How far the exchange had come when its document ended. */
export interface NavigationDiagnostics {
  trigger: string
  stage: ObserverStage
  frameDetachReason: string | null
  strictRequestEligible: boolean
  textReadbackEligible: boolean
  responseParsed: boolean
  responseBusinessVerified: boolean
  candidatePresent: boolean
  bodyReadStarted: boolean
}

/** Fixed words, counts and digests: safe to print. */
export interface XiaohongshuPublicationSnapshot {
  schema: typeof SNAPSHOT_SCHEMA
  observer: ObserverStatus
  stage: ObserverStage
  reason: string
  requestCount: number
  foreignCount: number
  responseBodyReads: number
  httpStatus: number | null
  expectedCount: number
  postedCount: number
  requestVerified: boolean
  intentConfirmed: boolean
  semanticReason: SemanticReason | null
  requestDiagnostics: RequestDiagnostics | null
  navigationDiagnostics: NavigationDiagnostics | null
  responseSchema: ResponseSchema | null
  readbackCandidateAvailable: boolean
  responseVerified: boolean
  candidateIdPresent: boolean
  businessSuccess: boolean | null
  businessCode: number | null
  businessResult: number | null
  historical: boolean
  currentDocument: boolean
  receiptVerified: false
}
