/** How far the traffic of an image's upload has come. It explains a failure, and proves nothing. */
import type { ObserverState, RequestRow } from './request-log.ts'
import type { UploadFacts } from './upload-requests.ts'

const STAGE_TEXTS = {
  'observer-unavailable': '传输观测不可用',
  'not-observed': '未观察到匹配的图片传输请求',
  'permit-pending': '许可请求仍未结束',
  'permit-errors-observed': '观察到许可请求错误',
  'permit-http-completed': '许可 HTTP 已返回，图片传输未确认',
  'upload-pending': '上传候选请求仍未结束',
  'upload-errors-observed': '观察到上传候选请求错误',
  'preflight-errors-observed': '观察到上传预检请求错误',
  'upload-http-completed': '相关 HTTP 请求已结束，编辑器回写仍未确认',
  'upload-completion-unconfirmed': '上传候选请求结果未确认',
  'coverage-incomplete': '传输观测范围不完整',
  'measurement-only': '仅观察到测速请求，图片传输未确认',
  'unknown-endpoint-pending': '未分类 PUT 仍未结束，图片上传未确认',
  'unknown-endpoint-errors-observed': '观察到未分类 PUT 请求错误，图片上传未确认',
  'unknown-endpoint-http-completed': '未分类 PUT 的 HTTP 已结束，图片上传仍未确认',
  'unknown-endpoint-unconfirmed': '未分类 PUT 请求结果未确认',
  'unknown-endpoint-coverage-incomplete': '未分类 PUT 观测不完整，图片上传未确认',
}

type TransportStage = keyof typeof STAGE_TEXTS

export interface TransportSnapshot {
  schema: 'xhs-image-transport/v2'
  observer: ObserverState
  /** A request belongs to the image that was armed when it started. */
  attribution: 'arm-window'
  droppedAttempts: number
  attempts: TransportAttempt[]
  stage: TransportStage
}

export interface TransportAttempt {
  ordinal: number
  elapsedMs: number
  droppedRequests: number
  unmatchedPutRequests: number
  unmatchedRedirects: number
  requests: (RequestRow & UploadFacts)[]
}

export function describeXiaohongshuImageTransport({ stage }: TransportSnapshot): string {
  return STAGE_TEXTS[stage]
}

export function transportStage(
  observer: ObserverState,
  attempt?: TransportAttempt,
): TransportStage {
  if (observer !== 'observing') return 'observer-unavailable'
  if (!attempt) return 'not-observed'
  const of = (phase: UploadFacts['phase']) => attempt.requests.filter((row) => row.phase === phase)
  const hasGaps = attempt.droppedRequests > 0 || attempt.unmatchedRedirects > 0

  const unknown = of('unclassified-put')
  if (unknown.some(isPending)) return 'unknown-endpoint-pending'
  if (unknown.some(hasFailed)) return 'unknown-endpoint-errors-observed'
  if (unknown.length > 0) {
    if (hasGaps) return 'unknown-endpoint-coverage-incomplete'
    const areDone = unknown.every(hasSucceeded)
    return areDone ? 'unknown-endpoint-http-completed' : 'unknown-endpoint-unconfirmed'
  }

  const uploads = of('upload-candidate')
  if (uploads.some(isPending)) return 'upload-pending'
  if (uploads.some(hasFailed)) return 'upload-errors-observed'
  if (of('preflight').some(hasFailed)) return 'preflight-errors-observed'
  if (hasGaps) return 'coverage-incomplete'
  if (uploads.length > 0) {
    return uploads.every(hasSucceeded) ? 'upload-http-completed' : 'upload-completion-unconfirmed'
  }

  const permits = of('permit')
  if (permits.some(isPending)) return 'permit-pending'
  if (permits.some(hasFailed)) return 'permit-errors-observed'
  if (permits.some(hasSucceeded)) return 'permit-http-completed'
  return of('measurement').length > 0 ? 'measurement-only' : 'not-observed'
}

function isPending({ state }: RequestRow): boolean {
  return state === 'started' || state === 'response-received'
}

function hasFailed({ state, status }: RequestRow): boolean {
  return state === 'failed' || (status ?? 0) >= 400
}

function hasSucceeded({ state, status }: RequestRow): boolean {
  return state === 'finished' && status !== null && status >= 200 && status < 300
}
