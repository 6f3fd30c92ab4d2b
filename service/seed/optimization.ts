import { articlesOf } from '../families/content/articles.ts'
import {
  newOptimizationPlan,
  publicationsOf,
  type OptimizationPlan,
} from '../families/insights/optimization-plans.ts'
import { monitorJobsOf } from '../families/monitoring/monitor-records.ts'
import { monitorReport } from '../families/monitoring/monitor-report.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { minutesAgo } from './time.ts'

const EARLY = 1
const MIDDLE = -3
const LATEST = -1

/** Each rests on one of the askings of its question. */
const PLANS: [questionId: string, asking: number, Partial<OptimizationPlan>][] = [
  ['question-1', EARLY, { templateId: 'template-1' }],
  ['question-5', LATEST, {}],
  ['question-2', EARLY, {}],
  ['question-9', EARLY, { decision: 'ignored' }],
]

/** What has been made of the first task's answers, up to a locked retest and one that waits for it. */
export function seedOptimization(store: Store): void {
  const task = store.monitorTasks.get('monitor-1')!
  const { results } = monitorReport(store, task)
  const jobOf = (questionId: string, asking: number) =>
    monitorJobsOf(store, task.id)
      .filter((job) => job.questionId === questionId && job.status === 'done')
      .toSorted((a, b) => a.createdAt.localeCompare(b.createdAt))
      .at(asking)!

  for (const [index, [questionId, asking, plan]] of PLANS.entries()) {
    const job = jobOf(questionId, asking)
    newOptimizationPlan(store, task, job, {
      id: `optimization-plan-${index + 1}`,
      engine: 'all',
      decision: 'accepted',
      evidenceIds: results
        .filter(({ jobId, error }) => jobId === job.id && !error)
        .map(({ id }) => id),
      createdAt: job.updatedAt,
      ...plan,
    })
  }

  const published = articlesOf(store, DEMO_IDS.user).filter(
    (article) => article.source === 'command' && publicationsOf(store, article).length > 0,
  )
  for (const article of published.slice(0, 2)) article.templateIds = ['template-1']

  const round = (id: string, asking: number, finalizedAt: string) => {
    const jobs = [jobOf('question-1', asking), jobOf('question-2', asking)]
    const { createdAt } = jobs[0]!
    return { id, jobIds: jobs.map((job) => job.id), unitCost: 3, createdAt, finalizedAt }
  }
  store.retestBatches.set('retest-1', {
    id: 'retest-1',
    taskId: task.id,
    name: '选购问题优化前后复测',
    planIds: ['optimization-plan-1', 'optimization-plan-3'],
    engines: ['doubao', 'qwen', 'yuanbao'],
    rounds: [round('round-1', MIDDLE, minutesAgo(store, 240)), round('round-2', LATEST, '')],
  })
  store.competitorBlacklists.set(DEMO_IDS.user, new Set(['净水器']))
}
