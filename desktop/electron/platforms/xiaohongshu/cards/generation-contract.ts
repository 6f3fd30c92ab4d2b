import type { XiaohongshuGenerationProjection } from './body-projection.ts'
import type { XiaohongshuGenerationReceipt } from './generation-receipt.ts'
import type { ImageShape } from './image-shapes.ts'

export type ObserverState = 'unavailable' | 'attached' | 'detached' | 'closed' | 'disposed'

export type GenerationStage =
  | 'idle'
  | 'initializing'
  | 'observing'
  | 'request-seen'
  | 'response-seen'
  | 'reading-response'
  | 'complete'
  | 'failed'

/** Shapes, sizes and digests of the exchange, never a value or an address. It proves nothing. */
export interface XiaohongshuGenerationDiagnostics {
  schema: 'xhs-generation-diagnostics/v1'
  attribution: 'main-frame-after-begin'
  authority: 'diagnostic-only'
  observer: ObserverState
  stage: GenerationStage
  reason: string
  batchId?: string
  elapsedMs: number
  /** Generation requests of other frames than the main one. */
  ignoredForeign: number
  responseBodyReads: number
  httpStatus?: number
  sourceVerified: false
  rasterVerified: false
  uploadVerified: false
  publishPermitted: false
  sourceImageShapes: readonly ImageShape[]
  request?: XiaohongshuGenerationProjection
  response?: XiaohongshuGenerationProjection
}

/** How far the proof of the cards has come. */
export interface XiaohongshuGenerationProof {
  bound: boolean
  /** Request and answer agree with the layout. */
  verified: boolean
  reason: string
  cardCount: number
  sourceImageCount: number
  expectedDownloads: number
  completedDownloads: number
  pendingDownloads: number
  failedDownloads: number
  /** And every card has arrived, once. */
  officialTransactionVerified: boolean
  downloadOverflow: boolean
  rasterPixelsVerified: false
  publishPermitted: false
}

/** Without one, nothing is submitted. */
export interface XiaohongshuGenerationTransaction {
  readonly receipt: XiaohongshuGenerationReceipt
  readonly assurance: 'controlled-official-transaction'
  readonly completedDownloads: number
}

export type GenerationStart =
  | { started: true; batchId: string }
  | { started: false; reason: string }

/** Receipt and transaction are withdrawn by any later failure: ask again instead of keeping them. */
export interface XiaohongshuGenerationObserver {
  /**
   * Once per window, before Next is clicked. Without evidence the observer only diagnoses. With
   * `activeNow`, the time in which the run stands still doesn't count against the observation.
   */
  begin(evidence?: unknown, activeNow?: () => number): Promise<GenerationStart>
  snapshot(): XiaohongshuGenerationDiagnostics
  proofSnapshot(): XiaohongshuGenerationProof
  receipt(): XiaohongshuGenerationReceipt | undefined
  transaction(): XiaohongshuGenerationTransaction | undefined
  dispose(): void
}
