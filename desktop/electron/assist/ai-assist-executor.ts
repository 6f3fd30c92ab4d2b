import { isRecord } from '#bridge/shapes.ts'
import { within } from '../core/time-limit.ts'
import { captureAnnotatedJpegBase64, type CapturablePage } from './ai-assist-snapshot.ts'
import { parseDecision, parseSkeleton } from './assist-answers.ts'
import {
  MAX_NODES,
  type AiAssistDecision,
  type AiAssistSkeleton,
  type AssistIdentity,
  type SkeletonOptions,
} from './assist-contract.ts'
import {
  AssistTelemetry,
  type AdviceReports,
  type Evidence,
  type TelemetrySink,
} from './assist-telemetry.ts'
import { isSafeToFollow, isWorthAsking, SUBMIT_STAGES, type Advice } from './decision-screening.ts'
import { callIsolated } from '../core/isolated-world.ts'
import collectSkeleton from './page/skeleton.page.ts?page'

const AI_ASSIST_TASK_MAX = 8
const AI_ASSIST_STAGE_MAX = 3
const AI_ASSIST_PROBE_TASK_MAX = 6
const AI_ASSIST_PROBE_STAGE_MAX = 2
const SKELETON_LIMIT_MS = 8000
/** Every request function gives up before this. */
const REQUEST_LIMIT_MS = 60_000

/** Refusals after which asking again is of no use. */
const HALTING_STATUSES = new Set<unknown>([400, 429, 503])
const HALTING_CODES = new Set<unknown>([
  'AI_ASSIST_TASK_RATE_LIMITED',
  'AI_ASSIST_TARGET_RATE_LIMITED',
  'AI_ASSIST_DISABLED',
  'AI_ASSIST_UNCONFIGURED',
  'AI_ASSIST_INVALID_INPUT',
])

export interface AiAssistSessionOptions extends AssistIdentity {
  requestAiAssist: (payload: object) => Promise<unknown>
  onDiagnostic?: TelemetrySink
}

export interface ConsultOptions {
  /** Each stage has a budget of its own. */
  stage: string
  pageHandle: CapturablePage
  /** Without one the skeleton is taken in the page's isolated world. */
  evaluateSkeleton?: (options: SkeletonOptions) => Promise<unknown>
  /** The caller would submit on the strength of the answer. */
  submitEligible?: boolean
  /** Only its length is sent. */
  expectedTitle?: string
  expectedImageCount?: number
  declareAI?: boolean
  questionPreviewLength?: number
  includeAnswerContainers?: boolean
  includeScreenshot?: boolean
  requireScreenshot?: boolean
  /** Ends the consultation with nothing; an answer that comes later is dropped. */
  signal?: AbortSignal
}

/** A decision to act has passed the local tests; its numbers hold until the page's next skeleton. */
export type AiAssistConsultation = Advice & AdviceReports

export function createAiAssistSession(options: AiAssistSessionOptions): AiAssistSession {
  return new AiAssistSession(options)
}

/** One window's consultations of the service, within its budgets. It never acts on a page itself. */
export class AiAssistSession {
  private readonly options: AiAssistSessionOptions
  private readonly telemetry: AssistTelemetry
  private readonly stageCalls = new Map<string, number>()
  private totalCalls = 0
  private submitClicks = 0
  private remoteHalted = false

  constructor(options: AiAssistSessionOptions) {
    this.options = options
    this.telemetry = new AssistTelemetry(options, options.onDiagnostic)
  }

  canAttempt(stage: string): boolean {
    const { channel, taskId } = this.options
    const [taskLimit, stageLimit] =
      channel === 'probe'
        ? [AI_ASSIST_PROBE_TASK_MAX, AI_ASSIST_PROBE_STAGE_MAX]
        : [AI_ASSIST_TASK_MAX, AI_ASSIST_STAGE_MAX]
    if (!taskId || this.remoteHalted) return false
    return this.totalCalls < taskLimit && (this.stageCalls.get(stage) ?? 0) < stageLimit
  }

  /** Never fails. Nothing is spent unless a request goes out. */
  async consult(asked: ConsultOptions): Promise<AiAssistConsultation | undefined> {
    const { stage, pageHandle, includeScreenshot = true, requireScreenshot } = asked
    const { signal = new AbortController().signal } = asked
    const submitEligible = asked.submitEligible === true && !this.isSubmitClicked()
    if (!this.canAttempt(stage) || (SUBMIT_STAGES.includes(stage) && !submitEligible)) {
      return undefined
    }

    const occasion = { channel: this.options.channel, stage, submitClicks: this.submitClicks }
    const skeleton = await takeSkeleton(asked, signal)
    if (!skeleton || !isWorthAsking(occasion, skeleton.nodes)) return undefined
    const screenshot = includeScreenshot
      ? await captureAnnotatedJpegBase64(pageHandle, skeleton, signal)
      : undefined
    if ((requireScreenshot && !screenshot) || signal.aborted || !this.canAttempt(stage)) {
      return undefined
    }

    const payload = {
      ...this.countCall(stage),
      submitEligible,
      page: skeleton.page,
      context: contextOf(asked, skeleton),
      nodes: skeleton.nodes,
      ...(screenshot && { screenshotJpegBase64: screenshot }),
    }
    const decision = await this.request(payload, signal)
    if (!decision) return undefined
    const advice = withNodes(decision, skeleton)
    if (decision.verdict === 'act' && !isSafeToFollow(occasion, advice)) return undefined
    if (decision.verdict === 'hard-wall' && decision.hardWallKind) {
      this.telemetry.reportHardWall(stage, decision.hardWallKind)
    }
    return { ...advice, ...this.telemetry.reportsFor(stage, skeleton, advice) }
  }

  /** Reports as successes all the advice that was waiting for a proof. */
  flushVerifiedGraduations(proof: Evidence = {}): void {
    this.telemetry.flush(proof)
  }

  markSubmitClicked(): void {
    this.submitClicks += 1
  }

  /** The task has made all the submit clicks that it may. */
  isSubmitClicked(): boolean {
    return this.submitClicks >= maxSubmitsForTarget(this.options)
  }

  /** Answers the head of the request. */
  private countCall(stage: string) {
    const { channel, targetKey, taskId } = this.options
    const attemptInStage = (this.stageCalls.get(stage) ?? 0) + 1
    this.stageCalls.set(stage, attemptInStage)
    this.totalCalls += 1
    const attempts = { attemptInTask: this.totalCalls, attemptInStage }
    return { schema: 1, channel, targetKey, taskId, stage, ...attempts }
  }

  private async request(payload: object, signal: AbortSignal) {
    try {
      const reply = this.options.requestAiAssist(payload)
      return parseDecision(await within(REQUEST_LIMIT_MS, signal, reply))
    } catch (error) {
      this.remoteHalted ||= isHalting(error)
      return undefined
    }
  }
}

function maxSubmitsForTarget({ channel, targetKey }: AssistIdentity): number {
  if (channel === 'publishing') return targetKey === 'wechat_mp' ? 3 : 2
  return channel === 'monitor' ? 1 : 0
}

async function takeSkeleton(asked: ConsultOptions, signal: AbortSignal) {
  const {
    pageHandle,
    evaluateSkeleton,
    expectedTitle = '',
    includeAnswerContainers = false,
  } = asked
  const options = { expectedTitle, includeAnswerContainers, maxNodes: MAX_NODES }
  const answer =
    evaluateSkeleton?.(options) ??
    callIsolated(pageHandle, collectSkeleton, options, { limitMs: SKELETON_LIMIT_MS, signal })
  return answer.then(parseSkeleton, () => undefined)
}

function contextOf(asked: ConsultOptions, skeleton: AiAssistSkeleton): object {
  const { expectedTitle, expectedImageCount, declareAI, questionPreviewLength } = asked
  const { matchedTitleNodeIds, candidateTimestamps } = skeleton
  return {
    ...(expectedTitle && { expectedTitleLength: expectedTitle.length }),
    ...(Number.isSafeInteger(expectedImageCount) && { expectedImageCount }),
    ...(declareAI !== undefined && { declareAI }),
    ...(matchedTitleNodeIds.length > 0 && { matchedTitleNodeIds }),
    ...(candidateTimestamps.length > 0 && { candidateTimestamps }),
    ...(Number.isSafeInteger(questionPreviewLength) && { questionPreviewLength }),
  }
}

function withNodes(decision: AiAssistDecision, { nodes }: AiAssistSkeleton): Advice {
  const find = (wanted: number | undefined) => nodes.find(({ id }) => id === wanted)
  return {
    decision,
    primaryNode: find(decision.nodeId ?? decision.answerNodeId),
    secondaryNode: find(decision.secondaryNodeId),
  }
}

function isHalting(error: unknown): boolean {
  const { status, code, data } = Object(error) as Record<string, unknown>
  const serviceCode = code ?? (isRecord(data) ? data.code : undefined)
  return HALTING_STATUSES.has(status) || HALTING_CODES.has(serviceCode)
}
