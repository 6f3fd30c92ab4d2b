import {
  parseOptimizationState,
  type OptimizationRequest,
} from '../../contracts/content/optimization.ts'
import { call, path, write } from '../call.ts'
import { parseEach } from '../replies.ts'

/** Better versions of an article, which the user may take over. */
export const optimization = {
  optimizationQuote: (articleId: string, signal?: AbortSignal) =>
    call('GET', path`/optimization/quote?articleId=${articleId}`, { signal }),

  analyzeArticle: (request: OptimizationRequest, idempotencyKey: string) =>
    write(
      'POST',
      '/optimization/analyze',
      { body: request, idempotencyKey },
      parseOptimizationState,
    ),

  optimizationRequest: (requestId: string, signal?: AbortSignal) =>
    call('GET', path`/optimization/requests/${requestId}`, { signal }).then(parseOptimizationState),

  suggestions: (articleId: string, signal?: AbortSignal) =>
    call('GET', path`/optimization/suggestions?articleId=${articleId}`, { signal }).then(
      parseEach(parseOptimizationState, '文章优化任务列表无效'),
    ),

  applySuggestion: (suggestionId: string, expectedUpdatedAt: string, idempotencyKey: string) =>
    write('POST', path`/optimization/suggestions/${suggestionId}/apply`, {
      body: { expectedUpdatedAt },
      idempotencyKey,
    }),
}
