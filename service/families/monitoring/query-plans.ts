import { isEngineKey } from '#bridge/monitor-selection.ts'
import { type EngineKey } from '#bridge/platforms.ts'
import { isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  found,
  isList,
  isName,
  readBody,
  Refusal,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { DAY_MS } from '../../support/durations.ts'
import { confirmedPrice, unitPrice } from '../funds/credit-costs.ts'
import { namedMonitorTask } from './monitor.ts'

/** Questions of a monitoring task that are asked again every so many days. */
export interface QueryPlan {
  id: string
  ownerId: string
  taskId: string
  name: string
  questionIds: string[]
  engines: EngineKey[]
  intervalDays: number
  totalRuns: number
  runsCompleted: number
  firstRunAt: string
  time: string
  timeZone: string
  /** The price of one answer that the user agreed to. The plan waits while answers cost more. */
  unitCost: number
  totalCharged: number
  status: 'active' | 'paused' | 'finished' | 'stopped_balance' | 'cancelled'
  version: number
  createdAt: string
}

/** From which states each change is possible, and where it leads. */
const CHANGES = {
  pause: { from: ['active'], to: 'paused' },
  resume: { from: ['active', 'paused', 'stopped_balance'], to: 'active' },
  cancel: { from: ['active', 'paused', 'stopped_balance'], to: 'cancelled' },
} as const
const isAction = oneOf(Object.keys(CHANGES) as (keyof typeof CHANGES)[])

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const row = ({ ownerId, ...plan }: QueryPlan) => {
    const owner = found(store.accounts.get(ownerId))
    const unitCost = unitPrice(store, owner, 'monitor')
    const waits = plan.status === 'active' && unitCost > plan.unitCost
    const nextRun = Date.parse(plan.firstRunAt) + plan.runsCompleted * plan.intervalDays * DAY_MS
    return {
      ...plan,
      scheduleId: plan.id,
      questionCount: plan.questionIds.length,
      status: waits ? 'paused' : plan.status,
      pricePause: waits ? { unitCost } : null,
      nextRunAt: plan.status === 'active' && !waits ? new Date(nextRun).toISOString() : '',
    }
  }

  app.get('/monitor/query-plans', (c) => {
    const { id } = caller(c, 'user')
    const plans = [...store.queryPlans.values()].filter(({ ownerId }) => ownerId === id)
    return c.json({ plans: plans.toReversed().map(row) })
  })

  app.post('/monitor/query-plans', async (c) => {
    const account = caller(c, 'user')
    const { expectedUnitCost, ...body } = await readBody(c)
    const plan = readPlan(body)
    if (Date.parse(plan.firstRunAt) < store.now().getTime() - 60_000) {
      throw new Refusal(400, '首次执行时间不能是过去')
    }
    namedMonitorTask(store, account, plan.taskId)
    const created: QueryPlan = {
      ...plan,
      id: crypto.randomUUID(),
      ownerId: account.id,
      runsCompleted: 0,
      unitCost: confirmedPrice(store, account, 'monitor', expectedUnitCost),
      totalCharged: 0,
      status: 'active',
      version: 1,
      createdAt: store.now().toISOString(),
    }
    store.queryPlans.set(created.id, created)
    return c.json({ plan: row(created) }, 201)
  })

  app.patch('/monitor/query-plans/:id', async (c) => {
    const account = caller(c, 'user')
    const plan = found(
      store.queryPlans.get(c.req.param('id')),
      ({ ownerId }) => ownerId === account.id,
    )
    const { action, version, expectedUnitCost } = await readBody(c)
    if (!isAction(action)) throw new Refusal(400, '计划操作无效')
    assertCurrent(version, plan.version)
    const { from, to } = CHANGES[action]
    if (!from.some((status) => status === plan.status)) {
      throw new Refusal(409, '计划当前状态不能执行此操作')
    }
    if (action === 'resume' && row(plan).pricePause) {
      if (expectedUnitCost === undefined) throw new Refusal(409, '单价已上涨，请确认当前单价后恢复')
      plan.unitCost = confirmedPrice(store, account, 'monitor', expectedUnitCost)
    }
    return c.json({ plan: row(Object.assign(plan, { status: to, version: plan.version + 1 })) })
  })

  return app
}

function readPlan(body: Record<string, unknown>) {
  const { taskId, name, questionIds, engines, time, timeZone, firstRunAt } = body
  const { intervalDays, totalRuns } = body
  if (!isName(taskId) || !isName(name)) throw new Refusal(400, '请填写计划名称')
  if (!isList(questionIds, isName, 1, 200) || !isList(engines, isEngineKey, 1, 5)) {
    throw new Refusal(400, '请选择问题词和执行引擎')
  }
  if (!isWhole(intervalDays, 1, 365) || !isWhole(totalRuns, 1) || intervalDays * totalRuns > 365) {
    throw new Refusal(400, '间隔 × 次数不能超过 365 天')
  }
  if (!isText(firstRunAt, 1, 40) || Number.isNaN(Date.parse(firstRunAt))) {
    throw new Refusal(400, '请选择首次执行时间')
  }
  return {
    taskId,
    name,
    questionIds,
    engines,
    intervalDays,
    totalRuns,
    firstRunAt,
    time: String(time),
    timeZone: String(timeZone),
  }
}
