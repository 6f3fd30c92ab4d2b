import { isEngineKey } from '#bridge/monitor-selection.ts'
import { asText, lenient } from '../../../contracts/lenient.ts'
import { asObject, nameList, readId } from '../../../contracts/readers.ts'
import type { Tone } from '../../../ui/status/Chip.tsx'

const engineList = (value: unknown) => nameList(value).filter(isEngineKey)
const readSchedule = lenient({ dueAt: asText })

const readMembers = lenient({
  id: readId,
  taskId: readId,
  questionId: readId,
  question: asText,
  keyword: asText,
  brandName: asText,
  status: asText,
  createdAt: asText,
  engines: engineList,
  completedEngines: engineList,
  failedEngines: engineList,
  schedule: (value) => (value ? readSchedule(value) : undefined),
})

/** The host passes the service's jobs on unchecked. */
export function readDesktopJob(value: unknown) {
  const { questionSource, pendingEngines } = asObject(value)
  const job = readMembers(value)
  return {
    ...job,
    /** Those that have neither answered nor failed. */
    pendingEngines: engineList(pendingEngines ?? job.engines),
    isEvaluation: questionSource === 'brand-evaluation',
  }
}
export type DesktopJob = ReturnType<typeof readDesktopJob>

const EXECUTOR_JOB_STATUS_LABELS: Record<string, { label: string; tone: Tone }> = {
  queued: { label: '待执行', tone: 'warning' },
  running: { label: '执行中', tone: 'running' },
  done: { label: '已完成', tone: 'success' },
  failed: { label: '执行失败', tone: 'danger' },
  cancelled: { label: '已取消', tone: 'neutral' },
}

export function jobBadge({ status }: DesktopJob): { label: string; tone: Tone } {
  return EXECUTOR_JOB_STATUS_LABELS[status] ?? { label: status, tone: 'neutral' }
}
