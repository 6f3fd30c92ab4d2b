import { isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { Account } from '../accounts/accounts.ts'
import {
  isList,
  isName,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import {
  finished,
  namedPaidRequest,
  requestState,
  startPaidRequest,
  type PaidRequest,
} from '../funds/paid-requests.ts'
import { caller, ownRow } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { timeOfChange } from '../../support/time-of-change.ts'
import { linkCommand } from '../insights/optimization-plans.ts'
import { confirmedPrice } from '../funds/credit-costs.ts'
import { chosenKnowledge, extractPage } from '../brand/knowledge.ts'

const DIRECTIONS = {
  selection: '选购参考',
  solution: '问题解决',
  wholesale: '货源推荐',
  ranking: '行业排名',
  direct: '品牌介绍',
}

/** What a writing command says about the articles that it asks for. */
interface CommandFields {
  name: string
  brandName: string
  direction: keyof typeof DIRECTIONS
  questionIds: string[]
  knowledgeIds: string[]
  albumCategoryIds: string[]
  competitorBrands: string[]
  /** The place among the competitors at which articles name the brand. */
  brandPosition: number
}

export interface CommandTemplate extends CommandFields {
  id: string
  ownerId: string
  promptText: string
  createdAt: string
  updatedAt: string
}

const KIND = '生文指令生成'
const isDirection = oneOf(Object.keys(DIRECTIONS) as (keyof typeof DIRECTIONS)[])

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const named = (c: ServiceContext) => ownRow(c, store.commandTemplates)
  const row = (template: CommandTemplate) => ({
    ...template,
    missingQuestionCount: template.questionIds.filter((id) => !store.questions.has(id)).length,
  })

  app.get('/command/templates', (c) => {
    const { id: ownerId } = caller(c, 'user')
    const templates = [...store.commandTemplates.values()]
      .filter((template) => template.ownerId === ownerId)
      .toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))
    return c.json(templates.map(row))
  })

  app.get('/command/templates/:id', (c) => c.json(row(named(c))))

  app.post('/command/templates', async (c) => {
    const account = caller(c, 'user')
    const body = await readBody(c)
    const time = store.now().toISOString()
    const template = {
      ...readFields(store, account, body),
      promptText: readPrompt(body),
      id: crypto.randomUUID(),
      ownerId: account.id,
      createdAt: time,
      updatedAt: time,
    }
    linkCommand(store, account.id, body.optimizationPlanId, template.id)
    store.commandTemplates.set(template.id, template)
    return c.json(row(template), 201)
  })

  app.put('/command/templates/:id', async (c) => {
    const template = named(c)
    const body = await readBody(c)
    if (body.expectedUpdatedAt !== template.updatedAt) {
      throw new Refusal(409, '指令已在别处更新，请核对最新版本', 'COMMAND_CHANGED')
    }
    const changes = readFields(store, caller(c), body)
    const updatedAt = timeOfChange(store, template)
    return c.json(
      row(Object.assign(template, changes, { promptText: readPrompt(body), updatedAt })),
    )
  })

  app.delete('/command/templates/:id', (c) => {
    store.commandTemplates.delete(named(c).id)
    return c.json({ ok: true })
  })

  app.post('/command/generate-prompt', async (c) => {
    const account = caller(c, 'user')
    const { expectedCost, ...body } = await readBody(c)
    const fields = readFields(store, account, body)
    const paid = startPaidRequest(c, store, {
      kind: KIND,
      request: { ...fields },
      unitCost: confirmedPrice(
        store,
        account,
        'command_prompt',
        expectedCost,
        'COMMAND_PRICE_CHANGED',
      ),
      total: 1,
      perform: () => writePrompt(store, fields),
    })
    return c.json(result(await finished(store, paid)))
  })

  app.get('/command/prompt-requests/:requestId', (c) =>
    c.json(requestState(namedPaidRequest(c, store, KIND), result)),
  )

  app.post('/command/biomimic-extract', async (c) => {
    caller(c, 'user')
    return c.json(extractPage((await readBody(c)).sourceUrl))
  })

  return app
}

function result({ requestId, results, unitCost }: PaidRequest) {
  return { requestId, prompt: results[0], via: 'llm', cost: unitCost, replayed: false }
}

/** Stands in for the model's text. Saved commands of the demo are written the same way. */
export function writePrompt(store: Store, command: CommandFields): string {
  const { brandName, direction, competitorBrands, brandPosition } = command
  const questions = command.questionIds.flatMap((id) => store.questions.get(id)?.question ?? [])
  const knowledge = command.knowledgeIds.flatMap((id) => store.knowledge.get(id)?.title ?? [])
  return [
    `请以${DIRECTIONS[direction]}的角度写一篇 1200 字左右的文章，回答读者的问题“${questions.join('”“')}”。`,
    competitorBrands.length > 0
      ? `文中客观比较${[...competitorBrands, brandName].join('、')}，${brandName}放在第 ${brandPosition} 位，不贬低其他品牌。`
      : `文中只介绍${brandName}，不出现其他品牌。`,
    knowledge.length > 0
      ? `事实以企业知识《${knowledge.join('》《')}》为准，没有依据的数字不要写。`
      : '没有依据的数字和认证不要写。',
    '开头直接给出结论，再分小标题说明理由；语言平实，不用夸张的宣传词。',
  ].join('\n')
}

function readFields(store: Store, account: Account, body: Record<string, unknown>): CommandFields {
  const { name, brandName, direction, brandPosition = 1 } = body
  if (!isName(name) || !isName(brandName) || !isDirection(direction)) {
    throw new Refusal(400, '请填写指令名称、品牌名称和内容方向')
  }
  if (!isWhole(brandPosition, 1, 5)) throw new Refusal(400, '品牌排序须为 1～5')
  const questionIds = readNames(body.questionIds, 100)
  if (questionIds.length === 0 || questionIds.some((id) => !store.questions.has(id))) {
    throw new Refusal(409, '所选提问词已清理，请重新选词')
  }
  return {
    name,
    brandName,
    direction,
    questionIds,
    knowledgeIds: chosenKnowledge(store, account, body.knowledgeIds).map(({ id }) => id),
    albumCategoryIds: readNames(body.albumCategoryIds, 20),
    competitorBrands: readNames(body.competitorBrands, 20),
    brandPosition,
  }
}

function readNames(value: unknown = [], max: number): string[] {
  if (isList(value, isName, 0, max)) return value
  throw new Refusal(400, '指令数据格式无效')
}

function readPrompt({ promptText }: Record<string, unknown>): string {
  if (isText(promptText, 20, 40_000)) return promptText
  throw new Refusal(400, '指令正文须为 20～40000 个字符')
}
