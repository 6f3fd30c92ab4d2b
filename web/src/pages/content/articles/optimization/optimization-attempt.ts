import { isRecord, isText } from '#bridge/shapes.ts'
import type { Attempt } from '../../../../api/attempt.ts'
import type { ApiError } from '../../../../api/request.ts'
import { isDefiniteRefusal } from '../../../../api/write-outcome.ts'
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

/** Whatever the code: an analysis that the service has under the id stands in the history. */
export function isOptimizationRefusal(error: ApiError): boolean {
  return isDefiniteRefusal(error, [])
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
