import type { EvaluationRequest } from '../../contracts/monitoring/evaluation-request.ts'
import {
  parseBrandEvaluationDetail,
  parseBrandEvaluationList,
  parseEvaluationCancel,
  parsePublicBrandEvaluation,
} from '../../contracts/monitoring/evaluation.ts'
import { parseEvaluationShareState } from '../../contracts/monitoring/report-share.ts'
import { call, path, type CallOptions } from '../call.ts'
import { publicApiRequest } from '../request.ts'

export const evaluations = {
  brandEvaluations: () => call('GET', '/brand-evaluations').then(parseBrandEvaluationList),
  createBrandEvaluation: (request: EvaluationRequest, idempotencyKey: string) =>
    call('POST', '/brand-evaluations', { body: request, idempotencyKey }),
  brandEvaluation: (evaluationId: string) =>
    call('GET', path`/brand-evaluations/${evaluationId}`).then(parseBrandEvaluationDetail),
  cancelBrandEvaluation: (evaluationId: string) =>
    call('POST', path`/brand-evaluations/${evaluationId}/cancel`, { body: {} }).then(
      parseEvaluationCancel,
    ),

  evaluationShare: (evaluationId: string) =>
    call('GET', path`/brand-evaluations/${evaluationId}/share`).then(parseEvaluationShareState),
  createEvaluationShare: (evaluationId: string) =>
    call('POST', path`/brand-evaluations/${evaluationId}/share`, { body: {} }).then(
      parseEvaluationShareState,
    ),
  revokeEvaluationShare: (evaluationId: string) =>
    call('DELETE', path`/brand-evaluations/${evaluationId}/share`).then(parseEvaluationShareState),
  publicBrandEvaluation: (shareToken: string, { signal }: Pick<CallOptions, 'signal'> = {}) =>
    publicApiRequest(path`/public/brand-evaluation/${shareToken}`, { signal }).then(
      parsePublicBrandEvaluation,
    ),
}
