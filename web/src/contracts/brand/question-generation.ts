/*
 * Reads the result of a question generation and the stored state of such a request. A result is
 * accepted only if its two lists agree: the same questions in the same order, all with one
 * direction. A state runs its parts through the request builder and the result parser, and then
 * compares the two, so a result cannot be shown under a request for another direction.
 */
import { isRecord } from '#bridge/shapes.ts'
import type { ContentDirection } from '../../domain/content.ts'
import { isValidPrice } from '../../domain/prices.ts'
import { checkRequestId } from '../../domain/request-id.ts'
import { isDirectionKey, readDistinct, readLine } from '../content/content-fields.ts'
import {
  buildQuestionGenerationRequest,
  type QuestionGenerationRequest,
} from './question-request.ts'
import { ensure, isBoolean } from '../readers.ts'
import { FOREIGN_RESULT, readRequestState, type RequestState } from '../request-state.ts'

export interface QuestionGenerationResult {
  requestId: string
  questions: string[]
  /** The same questions with what they aim at, which is one direction for all. */
  items: { question: string; direction: ContentDirection }[]
  via: 'llm'
  cost: number
  /** The service answered a repeated request from its record. */
  replayed: boolean
}

export type QuestionGenerationState = RequestState<
  QuestionGenerationRequest,
  QuestionGenerationResult
>

export function parseQuestionGenerationResult(reply: unknown): QuestionGenerationResult {
  ensure(isRecord(reply), '生成数据格式无效')
  const { items, via, cost, replayed } = reply
  const requestId = checkRequestId(reply.requestId)
  const questions = readQuestions(reply.questions)
  // The questions must be read first, because the items are counted against the list without
  // repeats.
  ensure(
    via === 'llm' &&
      isValidPrice(cost) &&
      isBoolean(replayed) &&
      Array.isArray(items) &&
      items.length === questions.length,
    '生成结果格式无效',
  )
  const directed = questions.map((question, index) => {
    const item: unknown = items[index]
    ensure(
      isRecord(item) && item.question === question && isDirectionKey(item.direction),
      '生成结果方向或文案不匹配',
    )
    return { question, direction: item.direction }
  })
  // There is at least one question here, as `readQuestions` refuses an empty list, so a size other
  // than 1 means mixed directions.
  ensure(new Set(directed.map(({ direction }) => direction)).size === 1, '生成结果方向不一致')
  return { requestId, questions, items: directed, via, cost, replayed }
}

function readQuestions(value: unknown): string[] {
  const message = '模型须返回 1～20 条提问词'
  const questions = readDistinct(value, 20, message, (question) => readLine(question, '提问词'))
  // `readDistinct` limits the list only at the top, so the lower bound needs its own check.
  ensure(questions.length > 0, message)
  return questions
}

export function parseQuestionGenerationState(reply: unknown): QuestionGenerationState {
  const state = readRequestState(
    reply,
    buildQuestionGenerationRequest,
    parseQuestionGenerationResult,
    '生成任务状态无效',
  )
  // Only a succeeded state has a result to compare. The result parser has proved that the items
  // agree with each other, but it does not know the request.
  ensure(
    state.status !== 'succeeded' ||
      state.result.items.every(({ direction }) => direction === state.request.direction),
    FOREIGN_RESULT,
  )
  return state
}
