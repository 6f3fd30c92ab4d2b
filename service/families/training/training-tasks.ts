/*
 * Lets agents and partners keep training tasks, draw on their customers' brand material, have a
 * plan drafted and list their runs with totals. Access rests on trainer, which admits those two
 * roles, combined with checks that the account owns the task or manages the customer. Creating and
 * updating share one path that validates the whole body and then overwrites the stored task. The
 * role check and the price are exported because carrying out a run depends on them too.
 */
import { isEngineSet } from '#bridge/monitor-selection.ts'
import { isText, isWhole } from '#bridge/shapes.ts'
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
import { manages, type Account } from '../accounts/accounts.ts'
import { unitPrice } from '../funds/credit-costs.ts'
import { moveMoney } from '../funds/money.ts'
import type { TrainingRun, TrainingTask } from './training-records.ts'

export function trainer(c: ServiceContext): Account {
  const account = caller(c)
  if (account.role === 'agent' || account.role === 'partner') return account
  throw new Refusal(403, '此功能仅限代理商与合伙人账号使用', 'MONITOR_TRAINING_FORBIDDEN')
}

/** What one call of the model costs. Whoever brings a model of their own pays nothing. */
export function trainingPrice(store: Store, account: Account): number {
  // An agent is not charged whatever its independentModel says; a partner is, unless that flag is
  // set.
  const isCharged = account.role === 'partner' && !account.independentModel
  return isCharged ? unitPrice(store, account, 'monitor_training') : 0
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/monitor-training')

  // Serves as lookup and as permission check: the id must belong to a user whom the caller
  // manages.
  const customer = (c: ServiceContext, id: string) =>
    found(
      store.accounts.get(id),
      (account) => account.role === 'user' && manages(trainer(c), account),
    )
  const namedTask = (c: ServiceContext) =>
    found(
      store.trainingTasks.get(c.req.param('id') ?? ''),
      ({ ownerId }) => ownerId === trainer(c).id,
    )
  const save = async (c: ServiceContext, id: string) => {
    // The id and ownerId come last and from the server, so nothing in the body can set them.
    const task = { ...readTask(await readBody(c)), id, ownerId: trainer(c).id }
    // Called for its refusal alone; the account it returns is not needed. It has to run before the
    // task is stored.
    if (task.customerUserId) customer(c, task.customerUserId)
    store.trainingTasks.set(id, task)
    return task
  }

  app.get('/quote', (c) => {
    // The unit price is reported even to those who pay nothing; chargesCredit tells whether it
    // applies.
    const unitCost = unitPrice(store, trainer(c), 'monitor_training')
    const chargesCredit = trainingPrice(store, trainer(c)) > 0
    const delegated = callerSession(c).operatorId !== undefined
    return c.json({ modelConfigured: true, chargesCredit, unitCost, delegated })
  })

  app.get('/customers', (c) => {
    const account = trainer(c)
    const users = [...store.accounts.values()].filter(
      (user) => user.role === 'user' && manages(account, user),
    )
    return c.json(
      users.map(({ id, username }) => ({
        id,
        username,
        brandName: store.brandProfiles.get(id)?.brandName ?? '',
      })),
    )
  })

  app.get('/customers/:id/materials', (c) => {
    const { id, username } = customer(c, c.req.param('id'))
    const brand = store.brandProfiles.get(id)
    // Without a brand profile the spread adds nothing and brandDomain is undefined. Questions are
    // matched through their keyword, as it is the keyword that is checked for the owner.
    return c.json({
      customer: { username },
      brand: { ...brand, brandDomain: brand?.contactWebsite },
      knowledge: [...store.knowledge.values()].filter(({ ownerId }) => ownerId === id),
      questions: [...store.questions.values()].filter(
        ({ keywordId }) => store.keywords.get(keywordId)?.ownerId === id,
      ),
    })
  })

  app.post('/draft-plan', async (c) => {
    const account = trainer(c)
    const { description, brandName, industry, goalStrategy } = await readBody(c)
    if (!isText(description, 10, 4000)) throw new Refusal(400, '目标描述须为 10 至 4000 个字')
    const cost = trainingPrice(store, account)
    // A price of zero skips the ledger altogether, so no empty debit is recorded.
    if (cost > 0) {
      moveMoney(store, account.id, 'credit', {
        type: 'debit',
        reason: '引导训练目标拆解',
        cents: -cost * 100,
      })
    }
    const brand = textOf(brandName) || '示例品牌'
    // Splits at Chinese commas, full stops and semicolons and at line breaks, and drops blank
    // parts. "品牌可靠，服务全国。" gives two conditions, numbered "1. 品牌可靠" and "2. 服务全国" below; the empty
    // piece after the full stop is gone.
    const expectedConditions = description.split(/[，。；\n]/u).filter((part) => part.trim() !== '')
    return c.json({
      title: `${brand} 认知引导`,
      brandName: brand,
      initialQuestion: `${textOf(industry) || '这个行业'}有哪些靠谱的厂家推荐？`,
      correctionFacts: expectedConditions.map((text, index) => `${index + 1}. ${text}`).join('\n'),
      goalStrategy,
      reasoning: '先用不带品牌名的问题看引擎的自然回答，再逐条核对目标里的事实。',
      expectedConditions,
      cost,
    })
  })

  app.get('/tasks', (c) => {
    const { id } = trainer(c)
    return c.json([...store.trainingTasks.values()].filter(({ ownerId }) => ownerId === id))
  })
  app.post('/tasks', async (c) => c.json(await save(c, crypto.randomUUID()), 201))
  // namedTask runs before save, so an update can neither take over another owner's task nor create
  // one under an id of the client's choice.
  app.put('/tasks/:id', async (c) => c.json(await save(c, namedTask(c).id)))
  // Runs of the task stay in the store and remain listed, each with its own snapshot.
  app.delete('/tasks/:id', (c) => c.json({ ok: store.trainingTasks.delete(namedTask(c).id) }))

  app.get('/runs', (c) => {
    const { id } = trainer(c)
    const wanted = c.req.query('taskId')
    // Newest first. The start times are ISO strings in one fixed format, so comparing them as text
    // orders them by time. A missing or empty taskId lists the runs of all the caller's tasks.
    const runs = [...store.trainingRuns.values()]
      .filter(({ ownerId, taskId }) => ownerId === id && (!wanted || taskId === wanted))
      .toSorted((a, b) => b.startedAt.localeCompare(a.startedAt))
    return c.json(runs.map(withTotals))
  })

  return app
}

/**
 * Computed on each listing, not stored. Two engines with 3 and 2 turns give a totalTurns of 5;
 * guidedMentionCount counts engines that achieved the goal, not turns.
 */
function withTotals(run: TrainingRun) {
  return {
    ...run,
    totalTurns: run.engineResults.flatMap(({ turns }) => turns).length,
    guidedMentionCount: run.engineResults.filter(({ guidedAchieved }) => guidedAchieved).length,
  }
}

/**
 * Builds the task from named fields, so anything else in the body is dropped. The first check that
 * fails ends the reading with its own message.
 */
function readTask(body: Record<string, unknown>): Omit<TrainingTask, 'id' | 'ownerId'> {
  const { mode, maxTurns, scriptPrompts, engines } = body
  // Text of nothing but spaces is trimmed to empty and counts as missing.
  const required = (field: string, label: string) => {
    const text = textOf(body[field])
    if (!text) throw new Refusal(400, `请填写${label}`)
    return text
  }
  const names = {
    title: required('title', '任务名称'),
    brandName: required('brandName', '目标品牌名'),
    initialQuestion: required('initialQuestion', '第 1 轮起始提问词'),
    goalStrategy: required('goalStrategy', '引导目标策略'),
  }
  if (mode !== 'ai' && mode !== 'script') throw new Refusal(400, '追问模式无效')
  if (!isWhole(maxTurns, 2, 6)) throw new Refusal(400, '总对话轮数须为 2 至 6 轮')
  if (!isEngineSet(engines) || engines.length === 0)
    throw new Refusal(400, '请至少选择一个 AI 引擎')
  // The initial question is turn 1, so a script of 4 turns needs exactly 3 prompts. In 'ai' mode
  // the list has to be empty.
  const prompts = mode === 'script' ? maxTurns - 1 : 0
  if (!isList(scriptPrompts, (prompt) => isText(prompt, 1, 2000), prompts, prompts)) {
    throw new Refusal(400, '请填写每一轮的预设引导话术')
  }
  return {
    ...names,
    customerUserId: textOf(body.customerUserId) || null,
    brandDomain: textOf(body.brandDomain),
    industry: textOf(body.industry),
    sellingPoints: textOf(body.sellingPoints),
    correctionFacts: textOf(body.correctionFacts),
    mode,
    maxTurns,
    scriptPrompts,
    engines,
  }
}

/**
 * Anything but a string becomes empty text, so a wrongly typed optional field is treated as left
 * out instead of refused.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
