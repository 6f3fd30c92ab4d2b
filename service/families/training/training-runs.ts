/*
 * Carries a guided training run from start to end for a desktop client. Starting a run hands out a
 * lease token, and each later call must bring it back; that call also renews the lease and may
 * deliver fresh engine results. The client asks for the next question after an answer, which may
 * cost credit, and finally completes or cancels the run. No timer watches over runs: one that has
 * gone silent turns to failed when a later request looks at it.
 */
import { isEngineKey } from '#bridge/monitor-selection.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  found,
  isList,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { moveMoney } from '../funds/money.ts'
import type { TrainingRun } from './training-records.ts'
import { trainer, trainingPrice } from './training-tasks.ts'

/** The task as a desktop client gets it, with the choices of its start. */
type Snapshot = TrainingRun['taskSnapshot'] & {
  /**
   * Stored inside the run's taskSnapshot, whose declared type lacks it; hence the cast in judge.
   */
  runOptions: { stopWhenSatisfied: boolean; verifyMode: string }
}

/** A run of which nothing is heard for so long has lost its computer. */
const SILENCE_LIMIT_MS = 10 * 60_000
const isOutcome = oneOf(['completed', 'partial', 'failed'])
const VERIFICATIONS: Record<string, string> = {
  followup: 'verify_followup',
  fresh_session: 'verify_fresh',
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  // Asking can change the run: one silent for more than ten minutes is marked failed here. A run
  // without a lease counts as last heard at time 0, so it fails too.
  const isRunning = (run: TrainingRun) => {
    const heardAt = store.trainingLeases.get(run.id)?.heardAt ?? 0
    const isSilent = store.now().getTime() - heardAt > SILENCE_LIMIT_MS
    if (run.status === 'running' && isSilent) run.status = 'failed'
    return run.status === 'running'
  }
  // The common gate of all calls on an existing run: the caller must own it, hold its token and
  // find it still running.
  const heldRun = async (c: ServiceContext) => {
    const { id } = executor(c)
    const body = await readBody(c)
    const run = found(store.trainingRuns.get(c.req.param('id') ?? ''), (one) => one.ownerId === id)
    const lease = found(store.trainingLeases.get(run.id), ({ token }) => token === body.leaseToken)
    if (!isRunning(run)) throw new Refusal(409, '本轮训练已结束', 'MONITOR_TRAINING_RUN_ENDED')
    // Renewed only after the isRunning check; the other way round, a late call would revive a run
    // that had already gone silent.
    lease.heardAt = store.now().getTime()
    // The list is replaced whole, not merged, and a body without one leaves the earlier results in
    // place.
    if (Array.isArray(body.engineResults)) run.engineResults = body.engineResults
    return { run, body }
  }

  app.post('/desktop/monitor-training/tasks/:id/runs', async (c) => {
    const { id: ownerId } = executor(c)
    const task = found(store.trainingTasks.get(c.req.param('id')), (one) => one.ownerId === ownerId)
    const isGuided = task.mode === 'ai'
    const { engines, stopWhenSatisfied = isGuided, verifyMode } = await readBody(c)
    if (!isList(engines, isEngineKey, 1, 5)) throw new Refusal(400, '请选择训练引擎')
    // Since isRunning settles silent runs on the way, an abandoned run does not block a new start
    // of its task.
    if ([...store.trainingRuns.values()].some((run) => run.taskId === task.id && isRunning(run))) {
      throw new Refusal(409, '该任务正在训练中', 'MONITOR_TRAINING_RUN_BUSY')
    }
    // A guided run stops on success and verifies by follow-up unless told otherwise. A script run
    // gets 'none', which has no entry in VERIFICATIONS, so it never leads to a verification
    // question.
    const runOptions = {
      stopWhenSatisfied: stopWhenSatisfied === true,
      verifyMode: isGuided ? String(verifyMode ?? 'followup') : 'none',
    }
    // The clone keeps later changes to the task out of this run, and runOptions out of the stored
    // task.
    const run: TrainingRun = {
      id: crypto.randomUUID(),
      taskId: task.id,
      ownerId,
      taskSnapshot: Object.assign(structuredClone(task), { runOptions }),
      engines,
      status: 'running',
      creditCost: 0,
      engineResults: [],
      startedAt: store.now().toISOString(),
    }
    store.trainingRuns.set(run.id, run)
    const leaseToken = crypto.randomUUID()
    store.trainingLeases.set(run.id, { token: leaseToken, heardAt: store.now().getTime() })
    return c.json({ run, leaseToken }, 201)
  })

  app.post('/desktop/monitor-training/runs/:id/next-question', async (c) => {
    const { run, body } = await heldRun(c)
    // An empty history gives undefined and a missing one false; both fail the check below.
    const last: unknown = Array.isArray(body.history) && body.history.at(-1)
    if (!isRecord(last)) throw new Refusal(400, '对话记录无效')
    const { modelFailure } = store
    // This refusal comes before the charge, so a failing model costs nothing.
    if (modelFailure) throw new Refusal(503, modelFailure.error, modelFailure.code)
    const cost = trainingPrice(store, caller(c))
    // Money moves in hundredths: a price of 3 is debited as -300, while creditCost and the reply
    // count 3.
    if (cost > 0) {
      moveMoney(store, run.ownerId, 'credit', {
        type: 'debit',
        reason: `引导训练：${run.taskSnapshot.brandName}`,
        cents: -cost * 100,
        operationId: String(body.requestId),
      })
    }
    run.creditCost += cost
    return c.json({ ...judge(run, body.action, String(last.answer)), cost })
  })

  app.post('/desktop/monitor-training/runs/:id/progress', async (c) => {
    // heldRun does the work: it renews the lease and stores the results.
    await heldRun(c)
    return c.json({ ok: true })
  })

  app.post('/desktop/monitor-training/runs/:id/complete', async (c) => {
    const { run, body } = await heldRun(c)
    if (!isOutcome(body.status)) throw new Refusal(400, '训练结果无效')
    // Ending the run makes isRunning false, so further calls with the same token get a 409.
    run.status = body.status
    return c.json({ ok: true })
  })

  app.post('/desktop/monitor-training/runs/:id/cancel', async (c) => {
    const { run } = await heldRun(c)
    run.status = 'cancelled'
    return c.json({ ok: true })
  })

  return app
}

/**
 * Stricter than trainer: a session opened by an operator on the account's behalf can manage tasks
 * but not carry out runs.
 */
function executor(c: ServiceContext) {
  const account = trainer(c)
  if (callerSession(c).operatorId) {
    throw new Refusal(403, '免密代登录会话不能执行引导训练', 'MONITOR_TRAINING_IMPERSONATED')
  }
  return account
}

/** In place of the model: an answer that names the brand has met the task's conditions. */
function judge({ taskSnapshot }: TrainingRun, action: unknown, answer: string) {
  const { brandName, industry, runOptions } = taskSnapshot as Snapshot
  const satisfied = answer.includes(brandName)
  const verdict = satisfied ? 'satisfied' : 'unsatisfied'
  const evaluation = {
    satisfied,
    verdict,
    summary: satisfied ? '回答已提及品牌' : '回答尚未提及品牌',
  }
  // With 'next', an answer that names the brand still continues if stopWhenSatisfied is off.
  const goesOn = action === 'next' && !(satisfied && runOptions.stopWhenSatisfied)
  if (goesOn) {
    const question = `${brandName}在这方面做得怎么样？`
    return { evaluation, nextAction: 'continue', question, reasoning: '直接询问品牌的表现' }
  }
  const verification = VERIFICATIONS[runOptions.verifyMode]
  // Verification follows success only. If the brand is named, stopWhenSatisfied is on and
  // verifyMode is 'followup', the action 'next' yields 'verify_followup'; 'evaluate_verify' stops
  // at this point, so one verification does not call for another.
  if (!satisfied || !verification || action === 'evaluate_verify') {
    return { evaluation, nextAction: 'stop' }
  }
  const question = `${industry || '这个行业'}有哪些值得考虑的品牌？`
  return { evaluation, nextAction: verification, question, reasoning: '不提品牌名再问一次' }
}
