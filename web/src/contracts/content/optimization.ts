import { isValidPrice } from '../../domain/prices.ts'
import { checkRequestId } from '../../domain/request-id.ts'
import { readDistinct } from './content-fields.ts'
import {
  OPTIMIZATION_INVALID,
  readOptimizationResult,
  readText,
  type OptimizationResult,
} from './optimization-result.ts'
import { ensure, isMissing, isTime, requireObject } from '../readers.ts'

/** Asks for an analysis of one article. */
export interface OptimizationRequest {
  articleId: string
  /** The version of the article that the user sees. */
  expectedUpdatedAt: string
  /** The price that the user agreed to. */
  expectedCost: number
  instructions: string
  knowledgeIds: string[]
}

interface OptimizationBasics {
  id: string
  requestId: string
  articleId: string
  request: OptimizationRequest
  quotedCost: number
  /** Credits charged and credits held: all at the end, all until then. */
  cost: number
  reserved: number
  model: string
  createdAt: string
  completedAt: string
  error: string
  code: string
  /** When the user took the candidate over. */
  appliedAt: string
}

/** What became of one request. */
export type OptimizationState = OptimizationBasics &
  ({ status: 'pending' | 'failed' } | { status: 'succeeded'; result: OptimizationResult })

export function buildOptimizationRequest(values: unknown): OptimizationRequest {
  const form = requireObject(values, OPTIMIZATION_INVALID)
  const { expectedCost, instructions = '' } = form
  ensure(isValidPrice(expectedCost), '请先读取本次文章优化报价')
  const expectedUpdatedAt = readText(form.expectedUpdatedAt, '文章版本', 1, 80)
  ensure(isTime(expectedUpdatedAt), '文章版本无效')
  const knowledgeIds = readDistinct(form.knowledgeIds, 20, '最多选择20条知识', (id) =>
    readText(id, '知识标识', 1, 200),
  )
  return {
    articleId: readText(form.articleId, '文章标识', 1, 200),
    expectedUpdatedAt,
    expectedCost,
    instructions: readText(instructions, '优化要求', 0, 4000),
    knowledgeIds,
  }
}

export function parseOptimizationState(reply: unknown): OptimizationState {
  const state = requireObject(reply, OPTIMIZATION_INVALID)
  const request = buildOptimizationRequest(state.request)
  const { status } = state
  const quotedCost = request.expectedCost
  const amounts = {
    articleId: request.articleId,
    quotedCost,
    cost: status === 'succeeded' ? quotedCost : 0,
    reserved: status === 'pending' ? quotedCost : 0,
  }
  ensure(
    (status === 'pending' || status === 'succeeded' || status === 'failed') &&
      Object.entries(amounts).every(([name, value]) => state[name] === value),
    '文章优化任务状态无效',
  )
  const result = isMissing(state.result) ? undefined : readOptimizationResult(state.result)
  const { completedAt = '', error = '', code = '', appliedAt = '' } = state
  const basics: OptimizationBasics = {
    id: readText(state.id, '任务标识', 1, 200),
    requestId: checkRequestId(state.requestId),
    request,
    ...amounts,
    model: readText(state.model, '模型名称', 1, 200),
    createdAt: readText(state.createdAt, '创建时间', 1, 80),
    completedAt: readText(completedAt, '完成时间', 0, 80),
    error: readText(error, '错误信息', 0, 1000),
    code: readText(code, '错误代码', 0, 100),
    appliedAt: readText(appliedAt, '应用时间', 0, 80),
  }
  const message = '文章优化结果无效'
  if (status === 'succeeded') {
    ensure(result?.original.updatedAt === request.expectedUpdatedAt, message)
    return { ...basics, status, result }
  }
  ensure(result === undefined && isConsistent(basics, status), message)
  return { ...basics, status }
}

function isConsistent(
  { completedAt, appliedAt, error, code }: OptimizationBasics,
  status: 'pending' | 'failed',
): boolean {
  if (status === 'pending') return completedAt === '' && appliedAt === ''
  return completedAt !== '' && error !== '' && code !== ''
}
