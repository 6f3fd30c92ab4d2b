import { isEngineKey } from '#bridge/monitor-selection.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { Hono } from 'hono'
import { found, isList, isName, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { DAY_MS, MINUTE_MS } from '../../support/durations.ts'
import { confirmedPrice, unitPrice } from '../funds/credit-costs.ts'
import { monitorJobsOf, queueMonitorJob } from './monitor-records.ts'
import { assertExecutor, desktopJobs, readMonitorCall } from './monitor-runs.ts'

/** Questions that one client account asks every day. Days that it misses are caught up. */
export interface MonitorSchedule {
  id: string
  taskId: string
  ownerId: string
  clientId: string
  enabled: boolean
  time: string
  timeZone: string
  questionIds: string[]
  engines: EngineKey[]
  /** The price of one question that the user agreed to. The plan waits while it costs more. */
  unitCost: number
  nextDueAt: string
}

type Round = Pick<MonitorSchedule, 'id' | 'taskId' | 'questionIds' | 'engines'>

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const account = (id: string) => found(store.accounts.get(id))
  const priceFor = (ownerId: string) => unitPrice(store, account(ownerId), 'monitor')
  const schedulesOf = (ownerId: string, clientId: string) =>
    [...store.monitorSchedules.values()].filter(
      (plan) => plan.ownerId === ownerId && plan.clientId === clientId,
    )
  const row = ({ ownerId, clientId: _client, ...plan }: MonitorSchedule) => {
    const prices = { previousUnitCost: plan.unitCost, currentUnitCost: priceFor(ownerId) }
    const waits = prices.currentUnitCost > plan.unitCost
    const pricePause = waits ? { reason: 'price-increased', ...prices } : null
    return { ...plan, enabled: plan.enabled && !waits, pricePause }
  }

  app.post('/desktop/monitor-schedules/list', async (c) => {
    const { ownerId, body } = await readMonitorCall(c, store)
    const schedules = schedulesOf(ownerId, caller(c).id).map(row)
    return c.json(body.includePrice ? { schedules, unitCost: priceFor(ownerId) } : schedules)
  })

  app.post('/desktop/monitor-schedules/poll', async (c) => {
    const { ownerId } = await readMonitorCall(c, store)
    assertExecutor(c)
    for (const plan of schedulesOf(ownerId, caller(c).id)) {
      while (row(plan).enabled && Date.parse(plan.nextDueAt) <= store.now().getTime()) {
        queueRound(store, plan, plan.nextDueAt)
        plan.nextDueAt = nextOccurrence(plan, Date.parse(plan.nextDueAt))
      }
    }
    queueQueryPlans(store, ownerId, priceFor(ownerId))
    const due = [...store.monitorJobs.values()].filter(
      ({ userId, schedule, status }) =>
        userId === ownerId && schedule && (status === 'queued' || status === 'running'),
    )
    return c.json({ jobs: desktopJobs(store, due) })
  })

  app.post('/desktop/monitor-tasks/:id/schedule', async (c) => {
    const { ownerId, body } = await readMonitorCall(c, store)
    assertExecutor(c)
    const task = found(store.monitorTasks.get(c.req.param('id')), (one) => one.userId === ownerId)
    const { scheduleId, enabled, expectedUnitCost: expected } = body
    const clientId = caller(c).id
    const saved = schedulesOf(ownerId, clientId).find(({ id }) => id === scheduleId)
    const ids = { id: crypto.randomUUID(), taskId: task.id, ownerId, clientId }
    const plan = scheduleId === undefined ? { ...ids, ...readSchedule(body) } : found(saved)
    if (saved && enabled === false) return c.json(row(Object.assign(saved, { enabled })))

    if (saved && row(saved).pricePause && expected === undefined) {
      throw new Refusal(409, '单价已上涨，请核对后继续', 'SCHEDULE_PRICE_CONFIRMATION_REQUIRED')
    }
    const active = {
      ...plan,
      enabled: true,
      unitCost: confirmedPrice(
        store,
        account(ownerId),
        'monitor',
        expected,
        'SCHEDULE_PRICE_CHANGED',
      ),
      // The days that a pause has missed are still due.
      nextDueAt: saved?.nextDueAt ?? nextOccurrence(plan, store.now().getTime()),
    }
    store.monitorSchedules.set(active.id, active)
    return c.json(row(active))
  })

  return app
}

function readSchedule({ time, timeZone, questionIds, engines }: Record<string, unknown>) {
  if (!isName(time) || !/^(?:[01]\d|2[0-3]):[0-5]\d$/u.test(time) || !isName(timeZone)) {
    throw new Refusal(400, '请选择每日执行时间')
  }
  if (!isList(questionIds, isName, 1, 100) || !isList(engines, isEngineKey, 1, 5)) {
    throw new Refusal(400, '请选择问题词和执行引擎')
  }
  return { time, timeZone, questionIds, engines }
}

/** The first moment after `afterMs` at which the zone's clocks show the plan's time. */
function nextOccurrence(
  { time, timeZone }: Pick<MonitorSchedule, 'time' | 'timeZone'>,
  afterMs: number,
): string {
  const minutesOf = (text: string) => Number(text.slice(0, 2)) * 60 + Number(text.slice(3, 5))
  const shown = new Date(afterMs).toLocaleTimeString('en-GB', { timeZone })
  const waitMs = ((minutesOf(time) - minutesOf(shown)) * MINUTE_MS + DAY_MS) % DAY_MS || DAY_MS
  return new Date(afterMs - (afterMs % MINUTE_MS) + waitMs).toISOString()
}

/** The plans that the web account made are run by whichever of its clients asks first. */
function queueQueryPlans(store: Store, ownerId: string, price: number): void {
  for (const plan of store.queryPlans.values()) {
    if (plan.ownerId !== ownerId || plan.status !== 'active' || price > plan.unitCost) continue
    const dueMs = Date.parse(plan.firstRunAt) + plan.runsCompleted * plan.intervalDays * DAY_MS
    if (dueMs > store.now().getTime()) continue
    queueRound(store, plan, new Date(dueMs).toISOString())
    plan.runsCompleted += 1
    if (plan.runsCompleted >= plan.totalRuns) plan.status = 'finished'
  }
}

function queueRound(store: Store, { id, taskId, questionIds, engines }: Round, dueAt: string) {
  const task = found(store.monitorTasks.get(taskId))
  const earlier = monitorJobsOf(store, taskId)
  for (const questionId of questionIds) {
    const { question, keywordId = '' } =
      store.questions.get(questionId) ?? earlier.find((job) => job.questionId === questionId) ?? {}
    if (!question) continue
    const keyword = store.keywords.get(keywordId)?.keyword ?? ''
    const asked = { questionId, question, keywordId, keyword, engines }
    queueMonitorJob(store, task, { ...asked, schedule: { id, dueAt } })
  }
}
