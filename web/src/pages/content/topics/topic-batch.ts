import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import type { PlatformStyle } from '../../../contracts/content/article.ts'
import { buildGenerationRequest } from '../../../contracts/content/generation-request.ts'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { ensure } from '../../../contracts/readers.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { pause } from '../../../domain/time/deadline.ts'
import { runPaidAttempt } from '../../../features/prices/paid-attempt.ts'
import type { Step } from '../../../session/session-scope.ts'
import { generationRules } from '../generation/generation-attempt.ts'
import {
  COMPLIANCE_PROMPT,
  datedPlanName,
  type GenerationAttempt,
} from '../generation/generation-draft.ts'

const TOPIC_ANGLE_LINE = '选题角度：围绕该提问词写一篇可被 AI 搜索引用的说明文，突出可核验事实。'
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
}

interface TopicBatch {
  topics: readonly QuestionRecord[]
  settings: TopicSettings
  /** The price that stood beside the button. It holds for the whole batch, or the batch stops. */
  unitCost: number
  /** Requests whose outcome isn't known, by topic. They outlast the batch, and are never made anew. */
  unsettled: Map<string, GenerationAttempt>
  onReceipt: (receipt: TopicReceipt) => void
}

/** One article for each topic, in turn, as the service takes one order at a time. Gives how many came out. */
export async function runTopicBatch(step: Step, batch: TopicBatch): Promise<number> {
  let written = 0
  for (const topic of batch.topics) {
    const state = await writeTopic(step, topic, batch)
    written += state.completed
    batch.onReceipt({ topic, state })
  }
  return written
}

async function writeTopic(
  step: Step,
  topic: QuestionRecord,
  { settings, unitCost, unsettled }: TopicBatch,
) {
  const kept = unsettled.get(topic.id)
  const attempt = kept ?? { key: newRequestId(), request: topicRequest(topic, settings) }
  const rules = generationRules(unitCost, (open) => {
    if (open) unsettled.set(topic.id, open)
    else unsettled.delete(topic.id)
  })
  let state = await runPaidAttempt(step, attempt, kept ? 'recover' : 'send', rules)
  for (let reads = 0; state.status === 'pending'; reads += 1) {
    ensure(reads < MAX_READS, '生文超时，请到内容生成页恢复原任务')
    if (reads > 0) await step(() => pause(READ_EVERY_MS))
    state = await runPaidAttempt(step, attempt, 'read', rules)
  }
  return state
}

function topicRequest(topic: QuestionRecord, { brandName, prefix, platformStyle }: TopicSettings) {
  return buildGenerationRequest({
    mode: 'quick',
    planName: `${prefix.trim() || datedPlanName('选题创作')} · ${topic.question.slice(0, 40)}`,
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
