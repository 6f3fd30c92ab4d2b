import { isRecord, isText } from '#bridge/shapes.ts'
import type { Attempt } from '../../../../api/attempt.ts'
import type { ApiError } from '../../../../api/request.ts'
import {
  buildOptimizationRequest,
  type OptimizationRequest,
} from '../../../../contracts/content/optimization.ts'
import { checkRequestId } from '../../../../domain/request-id.ts'

export interface AnalyzeAttempt extends Attempt {
  kind: 'analyze'
  body: OptimizationRequest
}

export interface ApplyAttempt extends Attempt {
  kind: 'apply'
  /** The suggestion. */
  id: string
  expectedUpdatedAt: string
}

/** The one write that may be outstanding for an article. */
export type OptimizationAttempt = AnalyzeAttempt | ApplyAttempt

const REFUSALS = [400, 402, 403, 404, 409, 410]

/** Only the status decides here, whatever the code. */
export function isOptimizationRefusal({ status }: ApiError): boolean {
  return REFUSALS.includes(status)
}

export function readOptimizationAttempt(
  stored: unknown,
  articleId: string,
): OptimizationAttempt | undefined {
  if (!isRecord(stored)) return undefined
  const { kind, id, expectedUpdatedAt } = stored
  const key = checkRequestId(stored.key)
  if (kind === 'analyze') {
    const body = buildOptimizationRequest(stored.body)
    return body.articleId === articleId ? { kind, key, body } : undefined
  }
  const isApply = kind === 'apply' && isText(id, 0, 200) && typeof expectedUpdatedAt === 'string'
  return isApply ? { kind, key, id, expectedUpdatedAt } : undefined
}
