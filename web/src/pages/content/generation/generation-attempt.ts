import type { AttemptRules } from '../../../api/attempt.ts'
import { ConsoleApi } from '../../../api/index.ts'
import type { GenerationRequest } from '../../../contracts/content/generation-request.ts'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { ensure } from '../../../contracts/readers.ts'
import type { GenerationAttempt } from './generation-draft.ts'

/**
 * How an order of articles is sent and read back. The price is no part of the attempt: it is the one
 * that stands beside the button, also for a request that is sent again.
 */
export function generationRules(
  expectedUnitCost: number,
  keep: (attempt: GenerationAttempt | undefined) => void,
): AttemptRules<GenerationAttempt, GenerationState> {
  return {
    keep,
    send: ({ request, key }) => sendGeneration({ ...request, expectedUnitCost }, key),
    read: ({ key }) => ConsoleApi.articleRequest(key),
    isPending: ({ key }, { requestId, status }) => {
      ensure(requestId === key, '返回结果不属于当前任务，请恢复原请求')
      return status === 'pending'
    },
    unknownText: '未找到原生文任务，未重新生成或扣费。可稍后重新查询。',
  }
}

/** The catalogue with only the articles of one request. */
export function receiptPath(requestId: string): string {
  return `/generation/articles?request=${encodeURIComponent(requestId)}`
}

function sendGeneration(request: GenerationRequest & { expectedUnitCost: number }, key: string) {
  if (request.mode === 'command') return ConsoleApi.generateByTemplates(request, key)
  if (request.mode === 'quick') return ConsoleApi.quickGenerate(request, key)
  return ConsoleApi.biomimicGenerate(request, key)
}
