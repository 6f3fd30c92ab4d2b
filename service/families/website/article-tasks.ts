import { isRecord, isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  found,
  isList,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { confirmedPrice } from '../funds/credit-costs.ts'
import {
  needsReview,
  NEVER_RUN,
  nextRunOf,
  runDueTasks,
  type ArticleTask,
  type TaskPlan,
} from './article-task-runs.ts'
import { ownedBy } from './website-records.ts'

const isSourceType = oneOf(['command', 'custom'] as const)
const isFrequency = oneOf(['daily', 'weekly', 'monthly'] as const)
const isWeekday = (day: unknown) => isWhole(day, 1, 7)

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const row = (task: ArticleTask) => ({
    ...task,
    version: String(task.version),
    commandTemplateName: store.commandTemplates.get(task.commandTemplateId)?.name ?? '',
    needsReview: needsReview(store, task),
  })

  const changeable = (c: ServiceContext, expectedVersion: unknown) => {
    const account = caller(c, 'user')
    runDueTasks(store, account)
    const task = found(
      store.articleTasks.get(c.req.param('id') ?? ''),
      ({ ownerId }) => ownerId === account.id,
    )
    if (expectedVersion !== String(task.version) || task.lastStatus === 'running') {
      throw new Refusal(409, '任务已被更新或正在执行，请刷新后重试', 'WEBSITE_TASK_CONFLICT')
    }
    return task
  }

  /** What a plan needs to run: a price that the user saw, and its next time. */
  const schedule = (c: ServiceContext, plan: TaskPlan, expected: unknown) => {
    if (!plan.enabled) return { ...plan, unitCost: 0, nextRunAt: '' }
    if (needsReview(store, plan)) throw new Refusal(400, '生文指令已失效，请重新编辑任务')
    if (expected === undefined) {
      throw new Refusal(409, '请先确认当前生文单价', 'SCHEDULE_PRICE_CONFIRMATION_REQUIRED')
    }
    const unitCost = confirmedPrice(
      store,
      caller(c),
      'generation',
      expected,
      'SCHEDULE_PRICE_CHANGED',
    )
    return {
      ...plan,
      unitCost,
      nextRunAt: nextRunOf(plan, store.now()),
      pricePause: false,
      lastError: '',
    }
  }

  const update = (task: ArticleTask, change: Partial<ArticleTask>) =>
    row(Object.assign(task, change, { version: task.version + 1 }))

  app.get('/website/tasks', (c) => {
    const account = caller(c, 'user')
    runDueTasks(store, account)
    return c.json(ownedBy(store.articleTasks, account.id).toReversed().map(row))
  })

  app.post('/website/tasks', async (c) => {
    const { id: ownerId } = caller(c, 'user')
    const sent = await readBody(c)
    const plan = schedule(c, readPlan(store, ownerId, sent), sent.expectedUnitCost)
    const task = { ...NEVER_RUN, ...plan, id: crypto.randomUUID(), ownerId, version: 1 }
    store.articleTasks.set(task.id, task)
    return c.json(row(task), 201)
  })

  app.put('/website/tasks/:id', async (c) => {
    const sent = await readBody(c)
    const task = changeable(c, sent.expectedVersion)
    return c.json(
      update(task, schedule(c, readPlan(store, task.ownerId, sent), sent.expectedUnitCost)),
    )
  })

  app.patch('/website/tasks/:id/enabled', async (c) => {
    const { enabled, expectedVersion, expectedUnitCost } = await readBody(c)
    const task = changeable(c, expectedVersion)
    return c.json(
      update(task, schedule(c, { ...task, enabled: enabled === true }, expectedUnitCost)),
    )
  })

  app.delete('/website/tasks/:id', async (c) => {
    store.articleTasks.delete(changeable(c, (await readBody(c)).expectedVersion).id)
    return c.json({ ok: true })
  })

  return app
}

function readPlan(store: Store, ownerId: string, sent: Record<string, unknown>): TaskPlan {
  const { name, sourceType, commandTemplateId, promptText, customConfig } = sent
  const { frequency, runTime, weekdays, monthDay, articleCount } = sent
  const isValid =
    isText(name, 1, 80) &&
    isSourceType(sourceType) &&
    isText(commandTemplateId, 0, 200) &&
    isText(promptText, sourceType === 'custom' ? 1 : 0, 4000) &&
    isRecord(customConfig) &&
    isFrequency(frequency) &&
    isText(runTime, 5, 5) &&
    /^(?:[01]\d|2[0-3]):[0-5]\d$/u.test(runTime) &&
    isList(weekdays, isWeekday, frequency === 'weekly' ? 1 : 0, 7) &&
    isWhole(monthDay, 1, 28) &&
    isWhole(articleCount, 1, 20)
  if (!isValid) throw new Refusal(400, '定时任务参数无效')
  if (
    sourceType === 'command' &&
    store.commandTemplates.get(commandTemplateId)?.ownerId !== ownerId
  ) {
    throw new Refusal(400, '生文指令不存在，请重新选择')
  }
  const source = { sourceType, commandTemplateId, promptText, customConfig }
  const times = { frequency, runTime, weekdays, monthDay }
  return { name, ...source, ...times, articleCount, enabled: sent.enabled !== false }
}
