import { isRecord, oneOf } from '#bridge/shapes.ts'
import { either, ensure, isMissing, isTime, pick, text, type Shape } from '../readers.ts'

const MANUAL_RESULT = {
  result: oneOf(['published', 'not-published', 'reviewing']),
  confirmedAt: isTime,
  confirmedBy: text(1),
}

/** What a person found on the platform. */
export interface ManualResult extends Shape<typeof MANUAL_RESULT> {
  /** Only on a cancelled task whose article is not published. */
  disposition?: TaskDisposition
}

const DISPOSITION = {
  version: oneOf([1]),
  releasedAt: isTime,
  /** Empty while the task is still listed. */
  deletedAt: either(oneOf(['']), isTime),
}

/** The task has let go of its article, which may be published anew. */
export type TaskDisposition = Shape<typeof DISPOSITION>

/** `isCancelled` tells whether the task that the result belongs to is. */
export function parseManualResult(value: unknown, isCancelled: boolean): ManualResult {
  ensure(isRecord(value), '人工确认记录无效')
  const manualResult = pick(value, MANUAL_RESULT, '人工确认记录无效')
  if (isMissing(value.disposition)) return manualResult
  ensure(isCancelled && manualResult.result === 'not-published', '已释放任务状态无效')
  return { ...manualResult, disposition: parseTaskDisposition(value.disposition) }
}

export function parseTaskDisposition(value: unknown): TaskDisposition {
  return pick(value, DISPOSITION, '任务处理记录无效')
}
