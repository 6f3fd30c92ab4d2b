import { frozen } from '../shared/plain-data.ts'
import type { NoteExchange } from './note-exchange.ts'
import type { RequestForm } from './note-request.ts'
import type { ResponseCheck } from './note-response.ts'
import {
  SNAPSHOT_SCHEMA,
  type NavigationDiagnostics,
  type ObserverStage,
  type ObserverStatus,
  type XiaohongshuPublicationResult,
  type XiaohongshuPublicationSnapshot,
  type XiaohongshuReadbackCandidate,
} from './publication-contract.ts'

/**
 * What the publication observer knows, and what follows from it. Results are derived and never stored,
 * so none outlives a failure: a second publish request takes back what the first had proved.
 */
export class PublicationState {
  status: ObserverStatus = 'unavailable'
  stage: ObserverStage = 'idle'
  reason = 'not-begun'
  exchange: NoteExchange | undefined
  response: ResponseCheck | undefined
  boundary: NavigationDiagnostics | null = null
  responseBodyReads = 0
  intentConfirmed = false
  /** The document is gone, and only the answer to its request is still awaited. */
  isRetiring = false

  get hasFailed(): boolean {
    return this.stage === 'failed'
  }

  get isHistorical(): boolean {
    return this.stage === 'historical-complete'
  }

  /** Whether events of the document still count. */
  get isWatching(): boolean {
    return this.stage !== 'idle' && !this.hasFailed && !this.isHistorical && !this.isRetiring
  }

  /** Whether something may outlast the document. It is a result only once the intent is confirmed too. */
  get hasOutcome(): boolean {
    if (!this.response?.verified) return false
    if (this.form('request')) return true
    return this.form('readbackRequest') !== null && this.response.candidateId !== null
  }

  /** Whether only the answer is missing for that. */
  get awaitsOnlyAnswer(): boolean {
    return !this.response && (this.form('request') ?? this.form('readbackRequest')) !== null
  }

  /** A request that differs is observed to its end, under the reason of its difference. */
  advance(stage: ObserverStage, reason: string): void {
    this.stage = stage
    this.reason = this.exchange?.check?.semanticReason ?? reason
  }

  result(): XiaohongshuPublicationResult | null {
    const post = this.observedPost(this.form('request'))
    return post && frozen({ ...post, requestVerified: true })
  }

  readbackCandidate(): XiaohongshuReadbackCandidate | null {
    const post = this.observedPost(this.form('readbackRequest'))
    if (!post?.candidateId) return null
    return frozen({
      ...post,
      onlyTextMismatch: true,
      requestVerified: false,
      requestImagesVerified: true,
      requestDeclarationVerified: true,
    })
  }

  noteBoundary(trigger: string, frameDetachReason: string | null = null): void {
    const { stage, response } = this
    this.boundary = {
      trigger,
      stage,
      frameDetachReason,
      strictRequestEligible: this.form('request') !== null,
      textReadbackEligible: this.form('readbackRequest') !== null,
      responseParsed: response !== undefined,
      responseBusinessVerified: response?.verified === true,
      candidatePresent: Boolean(response?.candidateId),
      bodyReadStarted: this.responseBodyReads === 1,
    }
  }

  snapshot(): XiaohongshuPublicationSnapshot {
    const { exchange, response, intentConfirmed } = this
    const request = this.form('request')
    const requestVerified = request !== null && intentConfirmed
    return frozen({
      schema: SNAPSHOT_SCHEMA,
      observer: this.status,
      stage: this.stage,
      reason: this.reason,
      requestCount: exchange?.requestCount ?? 0,
      foreignCount: exchange?.foreignCount ?? 0,
      responseBodyReads: this.responseBodyReads,
      httpStatus: exchange?.httpStatus ?? null,
      expectedCount: exchange?.expected.cardCount ?? 0,
      postedCount: request?.postedIds.length ?? 0,
      requestVerified,
      intentConfirmed,
      semanticReason: exchange?.check?.semanticReason ?? null,
      requestDiagnostics: exchange?.check?.diagnostics ?? null,
      navigationDiagnostics: this.boundary,
      responseSchema: response?.responseSchema ?? null,
      readbackCandidateAvailable: this.readbackCandidate() !== null,
      responseVerified: requestVerified && response?.verified === true,
      candidateIdPresent: requestVerified && Boolean(response?.candidateId),
      businessSuccess: response?.businessSuccess ?? null,
      businessCode: response?.businessCode ?? null,
      businessResult: response?.businessResult ?? null,
      historical: this.isHistorical,
      currentDocument: exchange?.document !== undefined && this.isWatching,
      receiptVerified: false,
    })
  }

  private form(name: 'request' | 'readbackRequest'): RequestForm | null {
    return this.hasFailed ? null : (this.exchange?.check?.[name] ?? null)
  }

  private observedPost(form: RequestForm | null) {
    const { exchange, response } = this
    if (!form || !exchange || !response || !this.intentConfirmed) return null
    return {
      nonce: exchange.expected.nonce,
      intentConfirmed: true,
      responseVerified: response.verified,
      receiptVerified: false,
      historical: this.isHistorical,
      currentDocument: !this.isHistorical,
      ...form,
      candidateId: response.candidateId,
      responseSchema: response.responseSchema,
    } as const
  }
}
