/*
 * Contrasts the strict check of a command to be saved with the lenient reading of stored ones, and
 * ends with the generated prompts that build on both rules for fields and prompt text. `fields` is
 * the common base: `save`, `stored` and the request state extend it, and failing cases override a
 * member.
 */
import { expect, test } from 'vitest'
import { parsePromptRequestState, parsePromptResult } from './command-prompt.ts'
import {
  checkCommandTemplate,
  checkCommandTemplateSave,
  parseCommandTemplates,
} from './command-template.ts'

/**
 * The direction can't be `direct` here, since that allows no competitors. Position 2 differs from
 * the default of 1, so losing it would show.
 */
const fields = {
  name: '排名文章',
  brandName: '清音',
  direction: 'ranking',
  questionIds: ['q1', 'q2'],
  knowledgeIds: ['k1'],
  albumCategoryIds: [],
  competitorBrands: ['润喉'],
  brandPosition: 2,
}
/**
 * Its 28 characters clear the minimum of 20.
 */
const promptText = '写一篇关于护嗓糖的文章，先讲成分，再讲价格，最后讲口碑。'
const save = { ...fields, promptText, expectedUpdatedAt: '2026-03-01', optimizationPlanId: 'p1' }

test('a command to be saved comes through whole', () => {
  expect(checkCommandTemplateSave(save)).toStrictEqual(save)
})

test('members may come under their older names', () => {
  // The position is left out under both names and must come back as 1.
  const { brandName, direction, questionIds, brandPosition: _first, ...others } = fields
  const older = { brand_name: brandName, content_direction: direction, keyword_ids: questionIds }
  // Strict equality shows that the older names don't remain in the result.
  expect(checkCommandTemplate({ ...others, ...older })).toStrictEqual({
    ...fields,
    brandPosition: 1,
  })
})

test.each([
  ['指令数据格式无效', null],
  ['direction 的兼容字段不一致', { ...save, content_direction: 'direct' }],
  ['请选择内容方向', { ...save, direction: '' }],
  ['请至少选择一个提问词', { ...save, questionIds: [] }],
  ['提问词最多选择 100 项', { ...save, questionIds: Array(101).fill('q1') }],
  ['直查类不能包含竞品品牌', { ...save, direction: 'direct' }],
  ['品牌排序须为 1～5', { ...save, brandPosition: 6 }],
  ['指令名称须为 1～200 个字符的单行文本', { ...save, name: '' }],
  ['知识库须为 1～200 个字符的单行文本', { ...save, knowledgeIds: [7] }],
  ['指令正文须为 20～40000 个字符', { ...save, promptText: ` ${'字'.repeat(19)} ` }],
  ['指令版本格式无效', { ...save, expectedUpdatedAt: null }],
  ['优化计划标识须为 1～128 个字符的单行文本', { ...save, optimizationPlanId: '' }],
])('a command is not saved: %s', (message, value) => {
  // The 101 equal questions fail because the limit applies before duplicates are removed. The
  // prompt of 19 characters between two spaces fails because length is measured after trimming.
  expect(() => checkCommandTemplateSave(value)).toThrow(message)
})

const stored = { ...fields, id: 't1', promptText, createdAt: '', updatedAt: '2026-03-01' }

test('a stored command that could not be saved today opens for review', () => {
  // The replies are a sound command, one with a prompt under 20 characters, one that has lost a
  // question, and one with hardly any members, whose Chinese direction label must become a key.
  const replies = [
    stored,
    { ...stored, promptText: '太短' },
    { ...stored, missingQuestionCount: 1 },
    { id: 't2', direction: '排名类' },
  ]
  const templates = parseCommandTemplates(replies)
  // No `missingQuestionCount` may appear when the reply has none.
  expect(templates[0]).toStrictEqual({ ...stored, needsReview: false })
  expect(templates.map(({ needsReview }) => needsReview)).toEqual([false, true, true, true])
  expect(templates[3]?.direction).toBe('ranking')
})

test.each([
  ['指令列表响应格式无效', { items: [] }],
  ['指令标识须为 1～200 个字符的单行文本', [{ ...stored, id: '' }]],
  ['提问词最多选择 100 项', [{ ...stored, questionIds: 'q1' }]],
  ['指令提问词状态无效', [{ ...stored, missingQuestionCount: 3 }]],
])('stored commands are refused: %s', (message, reply) => {
  // Three missing questions can't be right for a command that names two. A bare string instead of
  // a list gets the message about the limit.
  expect(() => parseCommandTemplates(reply)).toThrow(message)
})

test('a written prompt belongs to its request', () => {
  const result = { requestId: 'request-1', prompt: promptText, via: 'llm', cost: 1, replayed: true }
  // The request id stands both here and in `result`, and the two must agree.
  const state = { requestId: 'request-1', request: fields, status: 'succeeded', result }
  expect(parsePromptRequestState(state)).toStrictEqual(state)
  expect(() => parsePromptRequestState({ ...state, requestId: 'request-2' })).toThrow(
    '生成结果不属于当前请求',
  )
  expect(() => parsePromptRequestState({ ...state, status: '' })).toThrow('指令任务状态无效')
  expect(() => parsePromptResult({ ...result, via: 'user' })).toThrow('指令生成结果格式无效')
})
