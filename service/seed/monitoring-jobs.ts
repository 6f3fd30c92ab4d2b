import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { queueMonitorJob, type MonitorJob } from '../families/monitoring/monitor-records.ts'
import type { Store } from '../store.ts'
import { minutesAgo } from './time.ts'

const UNANSWERED: [questionId: string, status: MonitorJob['status']][] = [
  ['question-3', 'queued'],
  ['question-4', 'cancelled'],
  ['question-6', 'queued'],
]

/** Questions of the demo's task that no desktop has answered. */
export function seedUnansweredJobs(store: Store): void {
  const task = store.monitorTasks.get('monitor-1')!
  for (const [index, [questionId, status]] of UNANSWERED.entries()) {
    const { question, keywordId } = store.questions.get(questionId)!
    const keyword = store.keywords.get(keywordId)?.keyword
    const createdAt = minutesAgo(store, 30 + index)
    const asked = { questionId, question, keywordId, keyword, engines: [...ENGINE_KEYS] }
    queueMonitorJob(store, task, { ...asked, status, createdAt, updatedAt: createdAt })
  }
}
