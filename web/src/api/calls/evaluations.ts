/*
 * Runs brand evaluations and manages their shares. All methods but one go through `call` or
 * `write`; the public report is fetched by its share token through `publicApiRequest`. Reading,
 * creating and revoking a share all end in `parseEvaluationShareState`, so a caller can replace
 * its share state with the reply each time.
 */
import type { EvaluationRequest } from '../../contracts/monitoring/evaluation-request.ts'
import {
  parseBrandEvaluationDetail,
  parseBrandEvaluationList,
  parseEvaluationCancel,
  parsePublicBrandEvaluation,
} from '../../contracts/monitoring/evaluation.ts'
import { parseEvaluationShareState } from '../../contracts/monitoring/report-share.ts'
import { call, type CallOptions, path, write } from '../call.ts'
import { publicApiRequest } from '../request.ts'

export const evaluations = {
  brandEvaluations: () => call('GET', '/brand-evaluations').then(parseBrandEvaluationList),
  createBrandEvaluation: (request: EvaluationRequest, idempotencyKey: string) =>
    write('POST', '/brand-evaluations', { body: request, idempotencyKey }),
  brandEvaluation: (evaluationId: string) =>
    call('GET', path`/brand-evaluations/${evaluationId}`).then(parseBrandEvaluationDetail),
  cancelBrandEvaluation: (evaluationId: string) =>
    write(
      'POST',
      path`/brand-evaluations/${evaluationId}/cancel`,
      { body: {} },
      parseEvaluationCancel,
    ),

  evaluationShare: (evaluationId: string) =>
    call('GET', path`/brand-evaluations/${evaluationId}/share`).then(parseEvaluationShareState),
  createEvaluationShare: (evaluationId: string) =>
    write(
      'POST',
      path`/brand-evaluations/${evaluationId}/share`,
      { body: {} },
      parseEvaluationShareState,
    ),
  // The parser is the fourth argument, hence the empty parts. It also means that a missing share
  // is thrown, where a DELETE without a parser would resolve with undefined.
  revokeEvaluationShare: (evaluationId: string) =>
    write('DELETE', path`/brand-evaluations/${evaluationId}/share`, {}, parseEvaluationShareState),
  // Bypasses `call`, so `requireAnswer` doesn't run and the parser gets what `publicApiRequest`
  // resolves with.
  publicBrandEvaluation: (shareToken: string, { signal }: Pick<CallOptions, 'signal'> = {}) =>
    publicApiRequest(path`/public/brand-evaluation/${shareToken}`, { signal }).then(
      parsePublicBrandEvaluation,
    ),
}
