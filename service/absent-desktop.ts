import { unitPrice } from './families/funds/credit-costs.ts'
import { balanceOf, moveMoney } from './families/funds/money.ts'
import { moveJob } from './families/monitoring/monitor-runs.ts'
import { addAnswer } from './seed/engine-answers.ts'
import type { Store } from './store.ts'

const CLAIMED_AFTER_MS = 8000
const ANSWERED_AFTER_MS = 12_000

/**
 * Where the console is tried without a desktop client, answers in its place what has been ordered
 * since the service started. The seeded jobs go on showing how waiting looks.
 */
export function answerForAbsentDesktop(store: Store): void {
  if (!store.absentDesktop) return
  const now = store.now()
  for (const job of store.monitorJobs.values()) {
    const orderedAt = Date.parse(job.createdAt)
    const waitedMs = now.getTime() - orderedAt
    const isOpen = job.status === 'queued' || job.status === 'running'
    const account = store.accounts.get(job.userId)
    const task = store.monitorTasks.get(job.taskId)
    if (!isOpen || !account || !task || orderedAt < store.startedAt) continue
    // A question that a desktop has taken after all is left to it.
    if (store.monitorRuns.has(job.runId)) continue
    const evaluations = [...store.brandEvaluations.values()]
    const isFree = evaluations.some((one) => one.taskId === task.id && one.isFree)
    const price = isFree ? 0 : unitPrice(store, account, 'monitor')
    if (waitedMs < CLAIMED_AFTER_MS || balanceOf(store, account.id, 'credit') < price) continue

    moveJob(store, job, { status: 'running', progress: 40 })
    if (waitedMs < ANSWERED_AFTER_MS) continue
    for (const engine of job.engines) {
      addAnswer(store, job, engine, store.monitorResults.size, task.brandName).observedAt =
        now.toISOString()
    }
    moveJob(store, job, { status: 'done', progress: 100 })
    if (price > 0) {
      moveMoney(store, account.id, 'credit', {
        type: 'debit',
        reason: `VYR监控：${job.question}`,
        cents: -price * 100,
      })
    }
  }
}
