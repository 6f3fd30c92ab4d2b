import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import type { PlatformStyle } from '../../../contracts/content/article.ts'
import { buildGenerationRequest } from '../../../contracts/content/generation-request.ts'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { ensure } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { pause } from '../../../domain/time/deadline.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import { sessionSignal, stepsUntil, type Step } from '../../../session/session-scope.ts'
import { generationRules } from '../generation/generation-attempt.ts'
import { COMPLIANCE_PROMPT, datedPlanName } from '../generation/generation-draft.ts'

const TOPIC_ANGLE_LINE = '选题角度：围绕该提问词写一篇可被 AI 搜索引用的说明文，突出可核验事实。'
const PLAN_NAME_MAX = 200
const MAX_READS = 180
const READ_EVERY_MS = 1000

export interface TopicSettings {
  brandName: string
  prefix: string
  platformStyle: PlatformStyle
}

export interface TopicReceipt {
  topic: QuestionRecord
  state: GenerationState
  /** An earlier request had arrived after all, and was made with other settings. */
  hasOldSettings: boolean
}

interface TopicOrder {
  topics: readonly QuestionRecord[]
  settings: TopicSettings
  /** The price that stood beside the button. It holds for the whole batch, or the batch stops. */
  unitCost: number
}

const batches = new WeakMap<AbortSignal, TopicBatch>()

/** That of the present sign-in. */
export function topicBatch(): TopicBatch {
  const session = sessionSignal()
  const batch = batches.get(session) ?? new TopicBatch()
  batches.set(session, batch)
  return batch
}

/**
 * One article for each topic, in turn, as the service takes one order at a time. That takes minutes, so
 * it goes on when the page is left, and the page that is opened next follows it.
 */
export class TopicBatch {
  receipts: readonly TopicReceipt[] = []
  /** Until the user has seen how the batch ended. */
  end: Promise<void> | undefined
  /** The request ids whose outcome isn't known, by topic. They are never replaced by others. */
  private readonly unsettled = new Map<string, string>()
  private readonly listeners = new Set<() => void>()

  readonly onReceipts = (listener: () => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  start(order: TopicOrder): void {
    this.show([])
    this.end = this.write(stepsUntil(sessionSignal()), order)
    // With no page open nobody may be listening.
    this.end.catch(() => {})
  }

  readonly markSeen = () => {
    this.end = undefined
  }

  private async write(step: Step, order: TopicOrder): Promise<void> {
    for (const topic of order.topics) {
      this.show([...this.receipts, await this.writeTopic(step, topic, order)])
    }
  }

  private async writeTopic(
    step: Step,
    topic: QuestionRecord,
    { settings, unitCost }: TopicOrder,
  ): Promise<TopicReceipt> {
    const kept = this.unsettled.get(topic.id)
    // If the kept request never arrived, it goes out under its id with the settings of today.
    const attempt = { key: kept ?? newRequestId(), request: topicRequest(topic, settings) }
    const rules = generationRules(unitCost, (open) => {
      if (open) this.unsettled.set(topic.id, open.key)
      else this.unsettled.delete(topic.id)
    })
    let state = await runPaidAttempt(step, attempt, kept ? 'recover' : 'send', rules)
    for (let reads = 0; state.status === 'pending'; reads += 1) {
      ensure(reads < MAX_READS, '生文超时，请到内容生成页恢复原任务')
      if (reads > 0) await step(() => pause(READ_EVERY_MS))
      state = await runPaidAttempt(step, attempt, 'read', rules)
    }
    const hasOldSettings = JSON.stringify(state.request) !== JSON.stringify(attempt.request)
    return { topic, state, hasOldSettings }
  }

  private show(receipts: readonly TopicReceipt[]): void {
    this.receipts = receipts
    for (const listener of this.listeners) listener()
  }
}

function topicRequest(topic: QuestionRecord, { brandName, prefix, platformStyle }: TopicSettings) {
  const planName = `${prefix.trim() || datedPlanName('选题创作')} · ${topic.question.slice(0, 40)}`
  return buildGenerationRequest({
    mode: 'quick',
    planName: cutText(planName, PLAN_NAME_MAX),
    articleCount: 1,
    brandName,
    keywordId: topic.keywordId,
    keyword: topic.keyword,
    questionId: topic.id,
    question: topic.question,
    promptText: `${COMPLIANCE_PROMPT}\n${TOPIC_ANGLE_LINE}`,
    platformStyle,
  })
}
