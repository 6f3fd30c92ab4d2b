import { isEngineSet } from '#bridge/monitor-selection.ts'
import type { EngineAnswer } from '#bridge/monitor-snapshots.ts'
import { isWhole } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, isList, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { unitPrice } from '../funds/credit-costs.ts'
import { moveMoney } from '../funds/money.ts'
import { isObservation, saveObservation } from './monitor-observations.ts'
import type { MonitorJob } from './monitor-records.ts'
import {
  assertExecutor,
  assertHolder,
  engineStanding,
  moveJob,
  namedJob,
  readMonitorCall,
  renewLease,
  resultsOf,
  type MonitorRun,
} from './monitor-runs.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const heldRun = async (c: ServiceContext) => {
    const { ownerId, body } = await readMonitorCall(c, store)
    const run = store.monitorRuns.get(c.req.param('id') ?? '')
    if (!run) throw new Refusal(404, '执行记录不存在', 'MONITOR_NOT_FOUND')
    const job = namedJob(store, ownerId, run.jobId)
    assertHolder(c, run)
    if (body.leaseToken !== run.leaseToken) {
      throw new Refusal(409, '执行凭证无效', 'MONITOR_LEASE_INVALID')
    }
    return { run, job, body }
  }

  app.post('/desktop/monitor-runs/:id/progress', async (c) => {
    assertExecutor(c)
    const { run, job, body } = await heldRun(c)
    assertRunning(run)
    if (!isWhole(body.progress, 1, 99)) throw new Refusal(400, '执行进度无效')
    run.progress = Math.max(run.progress, body.progress)
    job.progress = run.progress
    renewLease(store, run)
    return c.json({ leaseExpiresAt: run.leaseExpiresAt })
  })

  app.post('/desktop/monitor-runs/:id/result', async (c) => {
    assertExecutor(c)
    const { run, job, body } = await heldRun(c)
    const { results, deferredEngines } = readReceipt(body, run)
    const receipt = JSON.stringify([results, deferredEngines])
    if (!run.settlement) {
      assertRunning(run)
      const reply = { ...settle(store, run, job, results), deferredEngines }
      Object.assign(run, { status: 'returned', settlement: { receipt, reply } })
    } else if (run.settlement.receipt !== receipt) {
      throw new Refusal(409, '本次执行已回传不同的结果', 'MONITOR_RECEIPT_CONFLICT')
    }
    return c.json(run.settlement?.reply)
  })

  app.post('/desktop/monitor-runs/:id/cancel', async (c) => {
    const { run, job } = await heldRun(c)
    assertRunning(run)
    run.status = 'cancelled'
    moveJob(store, job, { status: 'cancelled' })
    return c.json({ ok: true })
  })

  // Sources and process may be collected again; the answer itself never changes.
  app.post('/desktop/monitor-runs/:id/evidence', async (c) => {
    assertExecutor(c)
    const { run, job, body } = await heldRun(c)
    const { observation, baseAnswerSha256 } = body
    if (!isObservation(observation)) throw new Refusal(400, '补采内容无效')
    const { engine, answer } = observation
    const kept = resultsOf(store, job).find((one) => one.runId === run.id && one.engine === engine)
    if (!answer || kept?.answer !== answer || baseAnswerSha256 !== (await sha256Hex(answer))) {
      throw new Refusal(409, '原回答已变化', 'MONITOR_EVIDENCE_CONFLICT')
    }
    saveObservation(store, job, run.id, observation)
    return c.json({ ok: true, runId: run.id, engine })
  })

  return app
}

function assertRunning({ status }: MonitorRun): void {
  if (status !== 'running') throw new Refusal(409, '本次执行已结束', 'MONITOR_RUN_ENDED')
}

/** Every engine of the run has a row, or is named as left for later. */
function readReceipt({ results, deferredEngines = [] }: Record<string, unknown>, run: MonitorRun) {
  if (!isList(results, isObservation, 1, 5) || !isEngineSet(deferredEngines)) {
    throw new Refusal(400, '回传结果无效')
  }
  const covered = [...results.map(({ engine }) => engine), ...deferredEngines]
  const isComplete = String(covered.toSorted()) === String(run.engines.toSorted())
  if (!isComplete || (deferredEngines.length > 0 && !run.isSelection)) {
    throw new Refusal(400, '回传结果与本次执行的引擎不符')
  }
  return { results, deferredEngines }
}

function settle(store: Store, run: MonitorRun, job: MonitorJob, results: EngineAnswer[]) {
  const hasAnswer = results.some(({ error }) => !error)
  const isPaidFor = !run.repeat && resultsOf(store, job).some(({ error }) => !error)
  // First, since it may be refused: the client then keeps the receipt and sends it again.
  const cost = hasAnswer && !isPaidFor ? charge(store, run, job) : 0
  for (const observation of results) saveObservation(store, job, run.id, observation)

  const { completedEngines, pendingEngines } = engineStanding(job, resultsOf(store, job))
  const outcome = completedEngines.length > 0 ? 'done' : 'failed'
  const jobStatus = pendingEngines.length > 0 ? 'queued' : outcome
  const jobProgress = Math.round(100 * (1 - pendingEngines.length / job.engines.length))
  moveJob(store, job, { status: jobStatus, progress: jobProgress })
  return {
    ok: true,
    status: hasAnswer ? 'done' : 'failed',
    cost,
    ...(run.isSelection && { selectionVersion: 1, jobStatus, pendingEngines, jobProgress }),
  }
}

/** A question is paid for once, with its first answer, however many engines it goes to. */
function charge(store: Store, run: MonitorRun, job: MonitorJob): number {
  const evaluations = [...store.brandEvaluations.values()]
  if (evaluations.some(({ taskId, isFree }) => taskId === job.taskId && isFree)) return 0
  const cost = unitPrice(store, found(store.accounts.get(job.userId)), 'monitor')
  moveMoney(store, job.userId, 'credit', {
    type: 'debit',
    reason: `监控提问词：${job.question}`,
    cents: -cost * 100,
    operationId: run.id,
  })
  const plan = store.queryPlans.get(job.schedule?.id ?? '')
  if (plan) plan.totalCharged += cost
  return cost
}
