import type { EngineKey } from '#bridge/platforms.ts'
import {
  checkLoginWithAssistance,
  clickHitPoint,
  type AssistanceDecision,
  type AssistanceOptions,
  type AssistanceSession,
  type AssistedPage,
  type AssistLoginCheckResult,
  type Consultation,
  type LoginAssistanceTools,
} from '../../accounts/binding/login-assistance.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { EngineChat } from './engine-chat.ts'

/** All that engine windows need of the service's assistance. */
export interface EngineAssistanceTools extends Omit<LoginAssistanceTools, 'createSession'> {
  createSession(
    options: Omit<AssistanceOptions, 'channel' | 'targetKey'> & {
      channel: 'monitor' | 'probe'
      targetKey: EngineKey
    },
  ): EngineAssistanceSession
}

export interface EngineAssistanceSession extends AssistanceSession {
  consult(
    options: Parameters<AssistanceSession['consult']>[0] & ConsultOptions,
  ): Promise<EngineConsultation | undefined>
  markSubmitClicked(): void
  isSubmitClicked(): boolean
  /** Reports as successes all the advice that was waiting for a proof. */
  flushVerifiedGraduations(proof: Record<string, unknown>): void
}

export interface EngineConsultation extends Consultation {
  decision: AssistanceDecision & { answerNodeId?: number; selectorCandidate?: string }
  primaryNode?: { selectorHint?: string }
  /** The advice was followed; only an answer will show whether it was right. */
  recordPendingGraduation(evidence: Record<string, unknown>): void
}

interface ConsultOptions {
  submitEligible?: boolean
  /** The question itself is never shown to the assistance. */
  questionPreviewLength?: number
  includeAnswerContainers?: boolean
}

/** Lets the assistance point at what the fixed selectors no longer find in an engine's page. */
export class EngineAssistance {
  readonly session: EngineAssistanceSession
  private readonly chat: EngineChat
  private readonly tools: EngineAssistanceTools

  /** Nothing for a window that has no way to the service, or no task to count against. */
  static create(chat: EngineChat, tools: EngineAssistanceTools): EngineAssistance | undefined {
    const {
      engine,
      aiAssistChannel: channel = 'monitor',
      aiAssistRequest,
      onAiAssistTelemetry,
    } = chat.setup
    const { jobId, operationId = jobId } = chat.setup.diagnosticContext ?? {}
    const taskId = channel === 'probe' ? operationId : jobId
    if (!aiAssistRequest || !taskId) return undefined
    const session = tools.createSession({
      channel,
      targetKey: engine,
      taskId,
      requestAiAssist: aiAssistRequest,
      onDiagnostic: onAiAssistTelemetry,
    })
    return new EngineAssistance(chat, tools, session)
  }

  private constructor(
    chat: EngineChat,
    tools: EngineAssistanceTools,
    session: EngineAssistanceSession,
  ) {
    this.chat = chat
    this.tools = tools
    this.session = session
  }

  checkLogin(): Promise<AssistLoginCheckResult | undefined> {
    return checkLoginWithAssistance(this.session, this.page)
  }

  /** Nothing when the stage has had its turns. */
  async consult(stage: string, options: ConsultOptions): Promise<EngineConsultation | undefined> {
    if (!this.session.canAttempt(stage)) return undefined
    const { pageHandle, evaluateSkeleton, check } = this.page
    const defaults = { submitEligible: false, includeScreenshot: true }
    const consultation = await this.session.consult({
      stage,
      pageHandle,
      evaluateSkeleton,
      ...defaults,
      ...options,
    })
    check()
    return consultation
  }

  /** Clicks the node that a decision to act names; false for any other, and when it can't be hit. */
  async act(consultation: EngineConsultation): Promise<boolean> {
    const { verdict, nodeId } = consultation.decision
    return verdict === 'act' && !!nodeId && this.page.click(nodeId)
  }

  /** Teaches this window the selectors of the node that was pointed at. True if it learnt any. */
  async heal(
    role: 'composer' | 'send' | 'assistant',
    { decision, primaryNode }: EngineConsultation,
  ): Promise<boolean> {
    const hint = primaryNode?.selectorHint
    const candidates = [decision.selectorCandidate ?? '', hint ?? ''].filter((selector) =>
      selector.trim(),
    )
    const nodeId = decision.nodeId ?? decision.answerNodeId ?? 0
    const answer = await this.chat.probe('heal', nodeId, candidates, role).catch(() => undefined)
    const { tagged, valid } = membersOf(answer)
    const kept = candidates.filter((selector) => Array.isArray(valid) && valid.includes(selector))
    decision.selectorCandidate = kept[0] ?? (hint || decision.selectorCandidate)
    const learnt = [...kept, ...(tagged === true ? [`[data-vyr-ai-monitor="${role}"]`] : [])]
    return learnt.map((selector) => this.chat.addSelector(role, selector)).includes(true)
  }

  private get page(): AssistedPage {
    const { chat, tools } = this
    const { browser } = chat
    return {
      pageHandle: browser.contents,
      evaluateSkeleton: (options) => chat.evaluate('host-probe', tools.domSkeleton, options),
      click: async (nodeId) =>
        clickHitPoint(browser.window, await chat.evaluate('host-probe', tools.hitPoint, nodeId)),
      check: () => browser.check(),
      pause: (durationMs) => browser.pause(durationMs),
    }
  }
}
