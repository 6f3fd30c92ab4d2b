/*
 * Listens to a window's debugger and navigation events and decides whether one batch of cards may
 * count as proven. `begin` binds the main document, after which each event goes through `hear` to
 * the downloads and the exchange. The finished answer is read in `readResponse`, which checks it
 * against the evidence and may leave a receipt. Receipt and downloads together make the
 * transaction, worked out anew at each call. Any failure goes through `fail`, which withdraws the
 * receipt, and the end of the window or debugger goes through `close`, which also removes the
 * listeners.
 */
import { randomUUID } from 'node:crypto'
import type { WebContents } from 'electron'
import { after } from '../../../core/timers.ts'
import { DebuggerTap, TapError, type ProtocolRecord } from '../../kit/debugger-tap.ts'
import { isOwnedXiaohongshuLayoutEvidence } from '../layout/proof/layout-evidence.ts'
import { leavesDocument } from '../shared/document-events.ts'
import { findMainDocument, isCreatorPage, type BoundDocument } from '../shared/main-document.ts'
import { frozen } from '../shared/plain-data.ts'
import { must, reasonOf } from '../shared/refused.ts'
import { limitedMs } from '../shared/time-limits.ts'
import { CardDownloads } from './card-downloads.ts'
import type {
  GenerationStage,
  GenerationStart,
  ObserverState,
  XiaohongshuGenerationDiagnostics,
  XiaohongshuGenerationObserver,
  XiaohongshuGenerationProof,
  XiaohongshuGenerationTransaction,
} from './generation-contract.ts'
import { GenerationExchange } from './generation-exchange.ts'
import {
  createXiaohongshuGenerationReceipt,
  getOwnedXiaohongshuGenerationOutput,
  type XiaohongshuGenerationReceipt,
} from './generation-receipt.ts'

const OBSERVATION_MS = 600_000
const MAX_ELAPSED_MS = 3_600_000
/** How often a paused run's clock is looked at, at most. */
const RECHECK_MS = 1000
/**
 * The reason shown while a stage is under way. The keys are also the stages that `enter` accepts,
 * so 'complete' and 'failed' can be reached only through `end`.
 */
const AWAITED = {
  initializing: 'reading-frame',
  observing: 'waiting-request',
  'request-seen': 'waiting-response',
  'response-seen': 'waiting-finish',
  'reading-response': 'waiting-body',
} as const

interface ObserverOptions {
  commandTimeoutMs?: number
  observationTimeoutMs?: number
  now?: () => number
}

/**
 * Watches the platform turn the verified layout into cards: one request from the bound document, one
 * answer, each card downloaded once. It only listens; the window attaches the debugger and enables the
 * events.
 */
export function attachXiaohongshuGenerationDiagnostics(
  contents: WebContents,
  options: ObserverOptions = {},
): XiaohongshuGenerationObserver {
  return new GenerationObserver(contents, options)
}

/**
 * `state` tells of the connection and `stage` of the batch; they change separately. A complete
 * batch is still listened to, because cards may arrive after the answer and a later disturbance
 * must withdraw the receipt.
 */
class GenerationObserver implements XiaohongshuGenerationObserver {
  private readonly observationMs: number
  private readonly now: () => number
  private readonly exchange = new GenerationExchange()
  private readonly downloads = new CardDownloads()
  private readonly removals: (() => void)[] = []
  /** Absent unless the observer is attached. */
  private tap?: DebuggerTap
  private state: ObserverState = 'unavailable'
  private stage: GenerationStage = 'idle'
  private reason = 'not-begun'
  /**
   * Set by the first `begin` that gets past the evidence check and never cleared, which limits the
   * observer to one batch. `endedAt` stops the elapsed time.
   */
  private batch?: { id: string; startedAt: number; endedAt?: number }
  private frame?: BoundDocument
  private evidence?: object
  /**
   * The receipt as checked. Read it through `receipt()`, which withholds it once the observer is
   * detached, closed or disposed; disposal after completion leaves this field filled.
   */
  private checked?: XiaohongshuGenerationReceipt
  private generationReason = 'not-bound'
  private responseBodyReads = 0
  private stopTimer?: () => void

  constructor(contents: WebContents, options: ObserverOptions) {
    this.observationMs = limitedMs(options.observationTimeoutMs, OBSERVATION_MS)
    this.now = () => readClock(options.now ?? (() => performance.now()))
    try {
      if (contents.isDestroyed() || !contents.debugger.isAttached()) return
      this.subscribe(contents, limitedMs(options.commandTimeoutMs, 5000, 10_000))
      this.state = 'attached'
    } catch {
      // A throw halfway through subscribing leaves no listeners behind, and the state stays
      // 'unavailable', so `begin` will report 'debugger-unavailable'.
      this.unsubscribe()
    }
  }

  async begin(evidence?: unknown, activeNow?: () => number): Promise<GenerationStart> {
    if (this.batch) return { started: false, reason: 'batch-consumed' }
    if (evidence !== undefined) {
      if (!isOwnedXiaohongshuLayoutEvidence(evidence)) {
        return { started: false, reason: 'layout-evidence-unconfirmed' }
      }
      this.evidence = evidence
      this.generationReason = 'waiting-generation'
    }
    // Taken before the first await, so a second `begin` is refused while the first still waits,
    // and `hear` already handles events that come in meanwhile.
    this.batch = { id: randomUUID(), startedAt: this.now() }
    try {
      must(this.tap, 'debugger-unavailable')
      this.enter('initializing')
      const frame = findMainDocument(await this.tap.send('Page.getFrameTree'))
      // Events heard during the await may have failed the batch. The stage check then throws,
      // `fail` keeps the earlier reason, and that reason is the one returned.
      must(frame && isCreatorPage(frame) && this.stage === 'initializing', 'main-frame-unavailable')
      this.frame = frame
      this.enter('observing')
      this.limitObservation(activeNow)
      return { started: true, batchId: this.batch.id }
    } catch (error) {
      this.fail(timedOut(error) ? 'frame-timeout' : reasonOf(error, 'main-frame-unavailable'))
      return { started: false, reason: this.reason }
    }
  }

  snapshot(): XiaohongshuGenerationDiagnostics {
    const { batch } = this
    const { ignoredForeign, httpStatus, sourceImageShapes, request, response } = this.exchange
    const elapsedMs = batch ? (batch.endedAt ?? this.now()) - batch.startedAt : 0
    return frozen({
      schema: 'xhs-generation-diagnostics/v1',
      attribution: 'main-frame-after-begin',
      authority: 'diagnostic-only',
      observer: this.state,
      stage: this.stage,
      reason: this.reason,
      batchId: batch?.id,
      elapsedMs: Math.min(Math.max(0, Math.floor(elapsedMs)), MAX_ELAPSED_MS),
      ignoredForeign,
      responseBodyReads: this.responseBodyReads,
      httpStatus,
      sourceVerified: false,
      rasterVerified: false,
      uploadVerified: false,
      publishPermitted: false,
      sourceImageShapes,
      request,
      response,
    })
  }

  proofSnapshot(): XiaohongshuGenerationProof {
    const receipt = this.receipt()
    // Read from `checked` and not from `receipt()`, so after a disposal that follows completion
    // the counts still stand while `verified` is false.
    const expected = getOwnedXiaohongshuGenerationOutput(this.checked)?.expectedRenderedUrls ?? []
    const { completed, pending, failed } = this.downloads.count(expected)
    const { hasOverflowed } = this.downloads
    // Without the first condition an empty list of expected cards would pass, since 0 equals 0.
    const allArrived = completed > 0 && completed === expected.length && !hasOverflowed
    return frozen({
      bound: this.evidence !== undefined,
      verified: receipt !== undefined,
      reason: this.generationReason,
      cardCount: receipt?.cardCount ?? 0,
      sourceImageCount: receipt?.sourceImageCount ?? 0,
      expectedDownloads: expected.length,
      completedDownloads: completed,
      pendingDownloads: pending,
      failedDownloads: failed,
      officialTransactionVerified: receipt !== undefined && allArrived,
      downloadOverflow: hasOverflowed,
      rasterPixelsVerified: false,
      publishPermitted: false,
    })
  }

  receipt(): XiaohongshuGenerationReceipt | undefined {
    return this.state === 'attached' ? this.checked : undefined
  }

  transaction(): XiaohongshuGenerationTransaction | undefined {
    const receipt = this.receipt()
    const { officialTransactionVerified, completedDownloads } = this.proofSnapshot()
    if (!receipt || !officialTransactionVerified) return undefined
    return frozen({ receipt, assurance: 'controlled-official-transaction', completedDownloads })
  }

  dispose(): void {
    this.close('disposed', this.stage === 'complete' ? undefined : 'disposed')
  }

  private subscribe(contents: WebContents, commandMs: number): void {
    this.tap = new DebuggerTap(contents, { commandMs })
    this.tap.listen((method, params, fromChild) => {
      // Events of child sessions are left out; only the page's own session is followed.
      if (!fromChild) this.hear(method, params)
    })
    this.tap.onDetach(() => this.close('detached', 'debugger-detached'))
    const onNavigation = ({ isMainFrame }: { isMainFrame: boolean }) => {
      if (isMainFrame) this.fail('navigation')
    }
    const onDestroyed = () => this.close('closed', 'contents-destroyed')
    this.removals.push(() => {
      contents.off('did-start-navigation', onNavigation).off('destroyed', onDestroyed)
    })
    contents.on('did-start-navigation', onNavigation).on('destroyed', onDestroyed)
  }

  private hear(method: string, params: ProtocolRecord): void {
    if (!this.batch || this.stage === 'failed') return
    try {
      // Downloads are noted before the exchange is complete, as a card may be fetched before the
      // answer that names it has been read. Without evidence there will be no receipt to match
      // them with, so none are noted.
      if (this.evidence && this.frame) this.downloads.observe(method, params, this.frame)
      must(!leavesDocument(method, params, this.frame), 'navigation')
      const progress = this.exchange.observe(method, params, this.frame)
      if (!this.evidence) this.exchange.requestBody = undefined
      if (progress) this.enter(progress)
      if (progress === 'reading-response') void this.readResponse()
    } catch (error) {
      this.fail(reasonOf(error, 'event-invalid'))
    }
  }

  private async readResponse(): Promise<void> {
    const { evidence, exchange } = this
    try {
      this.responseBodyReads += 1
      // The article is taken out before the await because `end` clears it from the exchange if the
      // batch fails in the meantime.
      const { requestId, requestBody, httpStatus = 0 } = exchange
      const answer = await this.tap?.send('Network.getResponseBody', { requestId })
      // A failure during the read must stand: going on here would turn the failed batch into a
      // complete one and set a receipt again.
      if (!answer || this.stage !== 'reading-response') return
      const responseBody = exchange.acceptBody(answer)
      if (evidence) {
        const input = { evidence, requestBody, responseBody, httpStatus }
        const check = createXiaohongshuGenerationReceipt(input)
        this.checked = check.ready ? check.receipt : undefined
        this.generationReason = check.reason
      }
      const isSuccess = httpStatus >= 200 && httpStatus < 300
      this.end('complete', isSuccess ? 'schema-observed' : 'http-error-schema-observed')
    } catch (error) {
      this.fail(timedOut(error) ? 'response-timeout' : reasonOf(error, 'response-read-failed'))
    }
  }

  /** Between the layout and Next a run may queue for minutes behind other accounts' input. */
  private limitObservation(activeNow?: () => number): void {
    // The deadline is on the run's own clock, but the timer runs on real time. If the run was
    // active for 400,000 of the first 600,000 ms, the timer is set again for the remaining
    // 200,000. With 3 ms left it waits `RECHECK_MS`, so a paused clock isn't polled in a tight
    // loop. Without `activeNow` the first firing ends the observation.
    const until = (activeNow?.() ?? 0) + this.observationMs
    const check = () => {
      const leftMs = activeNow ? until - activeNow() : 0
      if (leftMs > 0) this.stopTimer = after(Math.max(leftMs, RECHECK_MS), check)
      else this.fail('observation-timeout')
    }
    this.stopTimer = after(this.observationMs, check)
  }

  private enter(stage: keyof typeof AWAITED): void {
    this.stage = stage
    this.reason = AWAITED[stage]
  }

  /** The first failure stands. One that comes after the end withdraws the receipt. */
  private fail(reason: string): void {
    if (!this.batch || this.stage === 'failed') return
    this.checked = undefined
    this.end('failed', reason)
    // Comes after the stage is 'failed', so a waiting command that rejects because of it calls
    // `fail` again without replacing the reason.
    this.tap?.cancelPending()
  }

  private end(stage: 'complete' | 'failed', reason: string): void {
    this.stage = stage
    this.reason = reason
    this.exchange.requestBody = undefined
    if (this.batch) this.batch.endedAt = this.now()
    this.stopTimer?.()
  }

  private close(state: ObserverState, failure: string | undefined): void {
    // The first closing wins: a disposal after a detach changes nothing. 'unavailable' may still
    // be closed, so an observer that never attached can be disposed of.
    if (this.state !== 'attached' && this.state !== 'unavailable') return
    this.state = state
    if (failure) this.fail(failure)
    this.unsubscribe()
  }

  private unsubscribe(): void {
    this.tap?.stop()
    this.tap = undefined
    // `splice` empties the list as it hands it over, so a second call removes nothing twice.
    for (const remove of this.removals.splice(0)) remove()
  }
}

function timedOut(error: unknown): boolean {
  return error instanceof TapError && error.reason === 'command-timeout'
}

/**
 * A clock that throws or gives NaN or an infinite value reads as 0. The elapsed time may then come
 * out negative, which `snapshot` raises to 0.
 */
function readClock(now: () => number): number {
  try {
    const time = now()
    return Number.isFinite(time) ? time : 0
  } catch {
    return 0
  }
}
