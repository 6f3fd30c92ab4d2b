import { isEngineKey } from '#bridge/monitor-selection.ts'
import { ids, texts } from '../../../contracts/monitoring/monitor-records.ts'
import { asObject, nameList, textOr } from '../../../contracts/readers.ts'
import type { Tone } from '../../../ui/status/Chip.tsx'

export type DesktopJob = ReturnType<typeof readDesktopJob>

/** The host passes the service's jobs on unchecked. */
export function readDesktopJob(value: unknown) {
  const job = asObject(value)
  const engines = (name: string) => nameList(job[name]).filter(isEngineKey)
  return {
    ...ids(job, ['id', 'taskId', 'questionId']),
    ...texts(job, ['question', 'keyword', 'brandName', 'status', 'createdAt']),
    isEvaluation: job.questionSource === 'brand-evaluation',
    engines: engines('engines'),
    completedEngines: engines('completedEngines'),
    failedEngines: engines('failedEngines'),
    schedule: job.schedule ? { dueAt: textOr(asObject(job.schedule).dueAt, '') } : undefined,
  }
}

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
