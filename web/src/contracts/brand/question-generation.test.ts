/*
 * Checks the way of a question generation from the request through its result to the stored state.
 * The fixtures build on each other: the state holds the request and the result, and most cases
 * change one member of a valid value, so that the expected message points at a single rule.
 */
import { expect, test } from 'vitest'
import {
  parseQuestionGenerationResult,
  parseQuestionGenerationState,
} from './question-generation.ts'
import { buildQuestionGenerationRequest } from './question-request.ts'

const excerpt = (id: string) => ({ id, title: '产品', content: '第一行\n第二行' })

const request = {
  keyword: '护嗓糖',
  brandName: '清音',
  direction: 'ranking',
  profile: { industry: '食品', description: '老字号\n自产自销' },
  knowledgeIds: ['k1', 'k2'],
  knowledge: [excerpt('k1'), excerpt('k2')],
}

test('a request keeps what was given, trimmed', () => {
  // An unknown member at the top level, such as `expectedCost`, is dropped silently. Within the
  // profile it would be refused, as a case below shows.
  const typed = { ...request, keyword: ' 护嗓糖 ', expectedCost: 5 }
  expect(buildQuestionGenerationRequest(typed)).toStrictEqual(request)
  expect(
    buildQuestionGenerationRequest({
      keyword: '护嗓糖',
      brandName: '',
      direction: 'direct',
      knowledgeIds: [],
    }),
  ).toStrictEqual({ keyword: '护嗓糖', direction: 'direct' })
})

// The 21 equal IDs are refused, so the limit counts entries before repeats are dropped. With
// ["k1", "k1"] one ID remains against two excerpts, so the counts differ. With ["k2", "k1"] the
// counts agree and only the order is wrong.
test.each([
  ['生成数据格式无效', null],
  ['请选择有效的生成方向', { ...request, direction: '排名类' }],
  ['关键词须为 1～200 个字符的单行文本', { ...request, keyword: '护嗓\n糖' }],
  ['品牌名须为 1～200 个字符的单行文本', { ...request, brandName: ' ' }],
  ['企业画像字段无效', { ...request, profile: {} }],
  ['企业画像字段无效', { ...request, profile: { industry: '食品', phone: '1' } }],
  ['企业简介无效', { ...request, profile: { description: '字'.repeat(4001) } }],
  ['最多选择 20 条知识', { ...request, knowledgeIds: Array(21).fill('k1') }],
  ['知识摘录字段无效', { ...request, knowledge: [{ id: 'k1', title: '产品' }] }],
  ['知识选择与摘录数量不一致', { ...request, knowledgeIds: ['k1', 'k1'] }],
  ['知识选择与摘录标识不一致', { ...request, knowledgeIds: ['k2', 'k1'] }],
])('%s', (message, values) => {
  expect(() => buildQuestionGenerationRequest(values)).toThrow(message)
})

const result = {
  requestId: 'request-1',
  questions: ['哪种护嗓糖好？', '护嗓糖排行？'],
  items: [
    { question: '哪种护嗓糖好？', direction: 'ranking' },
    { question: '护嗓糖排行？', direction: 'ranking' },
  ],
  via: 'llm',
  cost: 5,
  replayed: false,
}
const state = { requestId: 'request-1', request, status: 'succeeded', result }
/**
 * States other than a succeeded one carry no result, so the cases below start from this copy
 * without it.
 */
const { result: _result, ...asked } = state

test.each([
  state,
  { ...asked, status: 'pending' },
  { ...asked, status: 'failed', error: '余额不足', code: 'NO_CREDIT' },
])('a request that is $status can be read back', (stored) => {
  expect(parseQuestionGenerationState(stored)).toStrictEqual(stored)
})

const [first, second] = result.items

// Swapping the two items keeps the count right, so that case fails only because questions and
// items are compared by position.
test.each([
  ['生成请求标识格式无效', { ...result, requestId: 'short' }],
  ['模型须返回 1～20 条提问词', { ...result, questions: [] }],
  // A repeated question counts once, so it needs only one item.
  ['生成结果格式无效', { ...result, questions: ['哪种护嗓糖好？', '哪种护嗓糖好？'] }],
  ['生成结果格式无效', { ...result, cost: 0 }],
  ['生成结果方向或文案不匹配', { ...result, items: [second, first] }],
  ['生成结果方向不一致', { ...result, items: [first, { ...second, direction: 'direct' }] }],
])('%s', (message, reply) => {
  expect(() => parseQuestionGenerationResult(reply)).toThrow(message)
})

// In the first case the result still names "request-1". In the second the stored request asks for
// "direct" while the result's items are "ranking". A failed state also needs a code that is not
// empty.
test.each([
  ['生成结果不属于当前请求', { ...state, requestId: 'request-2' }],
  ['生成结果不属于当前请求', { ...state, request: { ...request, direction: 'direct' } }],
  ['生成任务状态无效', { ...asked, status: 'failed', error: '余额不足', code: '' }],
  ['生成任务状态无效', { ...asked, status: 'lost' }],
])('%s', (message, reply) => {
  expect(() => parseQuestionGenerationState(reply)).toThrow(message)
})
