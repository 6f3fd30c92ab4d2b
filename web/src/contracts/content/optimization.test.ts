import { expect, test } from 'vitest'
import { buildOptimizationRequest, parseOptimizationState } from './optimization.ts'

const request = {
  articleId: 'a1',
  expectedUpdatedAt: '2026-03-01T02:00:00Z',
  expectedCost: 8,
  instructions: '语气平实',
  knowledgeIds: ['k1'],
}

test.each([
  ['文章优化参数须为对象', null],
  ['请先读取本次文章优化报价', { ...request, expectedCost: undefined }],
  ['文章版本格式无效', { ...request, expectedUpdatedAt: '' }],
  ['文章版本无效', { ...request, expectedUpdatedAt: 'v2' }],
  ['最多选择20条知识', { ...request, knowledgeIds: Array(21).fill('k1') }],
  ['优化要求格式无效', { ...request, instructions: '字'.repeat(4001) }],
])('no analysis is ordered: %s', (message, values) => {
  expect(() => buildOptimizationRequest(values)).toThrow(message)
})

const finding = {
  category: 'clarity',
  severity: 'important',
  quote: '最好的糖',
  reason: '没有依据',
  suggestion: '写明成分',
}
const result = {
  via: 'llm',
  sourceHash: 'a'.repeat(64),
  summary: '结构清楚，依据不足',
  findings: [finding],
  original: { title: '标题', content: '最好的糖', updatedAt: request.expectedUpdatedAt },
  candidate: { title: '标题', content: '成分写明的糖' },
}
const succeeded = {
  id: 's1',
  requestId: 'request-1',
  articleId: 'a1',
  request,
  status: 'succeeded',
  quotedCost: 8,
  cost: 8,
  reserved: 0,
  model: 'writer',
  createdAt: '2026-03-01T02:00:01Z',
  completedAt: '2026-03-01T02:00:09Z',
  error: '',
  code: '',
  appliedAt: '',
  result,
}
const { result: _result, ...asked } = succeeded
const pending = { ...asked, status: 'pending', cost: 0, reserved: 8, completedAt: '' }
const failed = { ...asked, status: 'failed', cost: 0, error: '模型超时', code: 'TIMEOUT' }

test.each([succeeded, pending, failed])('an analysis that is $status comes through', (reply) => {
  expect(parseOptimizationState(reply)).toStrictEqual(reply)
})

const withResult = (change: object) => ({ ...succeeded, result: { ...result, ...change } })
const withFinding = (change: object) => withResult({ findings: [{ ...finding, ...change }] })

test.each([
  ['文章优化任务状态无效', { ...succeeded, cost: 7 }],
  ['文章优化任务状态无效', { ...succeeded, articleId: 'a2' }],
  ['文章优化任务状态无效', { ...pending, reserved: 0 }],
  ['文章优化结果无效', { ...asked }],
  ['文章优化结果无效', { ...pending, result }],
  ['文章优化结果无效', { ...pending, appliedAt: '2026-03-01' }],
  ['文章优化结果无效', { ...failed, code: undefined }],
  ['文章优化结果无效', withResult({ original: { ...result.original, updatedAt: '2026-02-28' } })],
  ['文章优化参数须为对象', withResult({ candidate: null })],
  ['文章优化结果格式无效', withResult({ sourceHash: '' })],
  ['分析建议格式无效', withFinding({ category: 'style' })],
  ['原文引述格式无效', withFinding({ quote: '糖' })],
  ['模型名称格式无效', { ...succeeded, model: '' }],
])('%s', (message, reply) => {
  expect(() => parseOptimizationState(reply)).toThrow(message)
})
