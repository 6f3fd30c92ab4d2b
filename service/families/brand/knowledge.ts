import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { Account } from '../accounts/accounts.ts'
import {
  found,
  isList,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { moveMoney } from '../funds/money.ts'
import { caller, ownRow } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { timeOfChange } from '../../support/time-of-change.ts'
import { confirmedPrice } from '../funds/credit-costs.ts'

const CATEGORIES = [
  'company',
  'endorsement',
  'service',
  'product',
  'advantage',
  'service_area',
  'scenario',
  'case',
  'data',
  'faq',
  'general',
] as const

/** Facts about a brand that its articles are written from. */
export interface Knowledge {
  id: string
  ownerId: string
  title: string
  content: string
  source: string
  category: (typeof CATEGORIES)[number]
  imageUrls: string[]
  albumCategoryIds: string[]
  relatedKeywords: string[]
  createdAt: string
  updatedAt: string
}

const isCategory = oneOf(CATEGORIES)
const CONTENT_MAX = 200_000

/** The account's knowledge, the newest first. */
function knowledgeOf(store: Store, ownerId: string): Knowledge[] {
  return [...store.knowledge.values()]
    .filter((item) => item.ownerId === ownerId)
    .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
}

/** The items that a request names, each of which must be there. */
export function chosenKnowledge(store: Store, { id: ownerId }: Account, ids: unknown): Knowledge[] {
  return readTexts(ids, 20).map((id) =>
    found(store.knowledge.get(id), (item) => item.ownerId === ownerId),
  )
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const named = (c: ServiceContext) => ownRow(c, store.knowledge)
  const pay = (c: ServiceContext, expectedCost: unknown) => {
    const account = caller(c, 'user')
    const price = confirmedPrice(store, account, 'knowledge', expectedCost)
    moveMoney(store, account.id, 'credit', {
      type: 'debit',
      reason: '保存知识条目',
      cents: -price * 100,
    })
  }

  app.get('/settings/knowledge', (c) => {
    const items = knowledgeOf(store, caller(c, 'user').id)
    const view = c.req.query('view')
    return c.json(view ? items.map(view === 'options' ? choice : summary) : items)
  })

  app.get('/settings/knowledge/:id', (c) => c.json(named(c)))

  app.post('/settings/knowledge', async (c) => {
    const body = await readBody(c)
    const item = readItem(body)
    pay(c, body.expectedCost)
    const time = store.now().toISOString()
    const times = { createdAt: time, updatedAt: time }
    const knowledge = { ...item, id: crypto.randomUUID(), ownerId: caller(c).id, ...times }
    store.knowledge.set(knowledge.id, knowledge)
    return c.json(knowledge, 201)
  })

  app.put('/settings/knowledge/:id', async (c) => {
    const item = named(c)
    const body = await readBody(c)
    const { expectedUpdatedAt = item.updatedAt } = body
    if (expectedUpdatedAt !== item.updatedAt) {
      throw new Refusal(409, '该知识已在别处更新，请核对最新版本', 'knowledge_changed')
    }
    // Adding to an item is free; writing it anew costs as much as a new one.
    const changes = 'appendContent' in body ? appended(item, body) : readItem(body)
    if (!('appendContent' in body)) pay(c, body.expectedCost)
    return c.json(Object.assign(item, changes, { updatedAt: timeOfChange(store, item) }))
  })

  app.delete('/settings/knowledge/:id', (c) => {
    store.knowledge.delete(named(c).id)
    return c.json({ ok: true })
  })

  app.post('/settings/knowledge/fetch-url', async (c) => {
    caller(c, 'user')
    return c.json(extractPage((await readBody(c)).url))
  })

  app.post('/settings/knowledge/upload', async (c) => {
    caller(c, 'user')
    const { file } = await c.req.parseBody()
    if (!(file instanceof File)) throw new Refusal(400, '请选择要上传的文档')
    const [, title, extension] = /^(.+)\.(\w+)$/u.exec(file.name) ?? []
    if (!title || !/^(?:docx|pdf|pptx|txt|md)$/iu.test(extension ?? '')) {
      throw new Refusal(415, '仅支持 .docx、.pdf、.pptx、.txt、.md 文档')
    }
    const isPlain = /^(?:txt|md)$/iu.test(extension ?? '')
    return c.json({
      title,
      content: isPlain ? await file.text() : '',
      source: file.name,
      imageUrls: [],
      // The stand-in reads plain text only.
      warnings: isPlain ? [] : ['演示服务只读取 .txt 和 .md 的正文，请手动补充内容'],
    })
  })

  return app
}

/** What a page of the web says. The stand-in fetches nothing: every page tells the same. */
export function extractPage(address: unknown) {
  const url = isText(address, 1, 2048) && URL.canParse(address) ? new URL(address) : undefined
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) {
    throw new Refusal(400, '请输入有效的网页地址')
  }
  return {
    title: `${url.hostname} 网页内容`,
    content: PAGE_TEXT,
    source: url.href,
    imageUrls: [],
    warnings: [],
  }
}

const PAGE_TEXT = `家里的净水器装好以后，很多人就再也没有打开过橱柜。其实滤芯和牙刷一样，是要按时更换的。
前置滤芯拦截泥沙和铁锈，一般六个月更换一次；活性炭吸附余氯和异味，建议十二个月更换；反渗透膜负责去除重金属和细菌，正常使用可以用到二十四个月。
判断该不该换，不用等到水变味。出水明显变慢、废水比例升高、机身提示灯变红，都说明滤芯已经接近寿命。更换时先关进水阀，再按住放水键泄压，最后旋下旧滤芯。`

function choice({ id, title, category, albumCategoryIds, updatedAt }: Knowledge) {
  return { id, title, category, albumCategoryIds, updatedAt }
}

function summary(item: Knowledge) {
  const { source, content, imageUrls, createdAt } = item
  const contentPreview = content.slice(0, 200)
  return { ...choice(item), source, contentPreview, imageCount: imageUrls.length, createdAt }
}

function readItem(body: Record<string, unknown>) {
  const { title, content, source = '', category = 'company' } = body
  if (!isText(title, 1, 200) || !isCategory(category)) {
    throw new Refusal(400, '请填写知识标题和分类')
  }
  if (!isText(content, 0, CONTENT_MAX) || !isText(source, 0, 2048)) {
    throw new Refusal(400, '知识内容过长')
  }
  return {
    title,
    content,
    source,
    category,
    imageUrls: readTexts(body.imageUrls, 20),
    albumCategoryIds: readTexts(body.albumCategoryIds),
    relatedKeywords: readTexts(body.relatedKeywords),
  }
}

function appended(item: Knowledge, body: Record<string, unknown>): Partial<Knowledge> {
  const { appendContent, source } = body
  if (!isText(appendContent, 1, CONTENT_MAX - item.content.length - 1)) {
    throw new Refusal(400, '补充内容为空或过长')
  }
  const imageUrls = [...new Set([...item.imageUrls, ...readTexts(body.imageUrls, 20)])]
  return {
    content: `${item.content}\n${appendContent}`,
    source: isText(source, 1, 2048) ? source : item.source,
    imageUrls: imageUrls.slice(0, 20),
  }
}

function readTexts(value: unknown = [], max = 100): string[] {
  // An image may come as a whole in its address.
  const isEntry = (entry: unknown): entry is string => isText(entry, 1, 3_000_000)
  if (isList(value, isEntry, 0, max)) return value
  throw new Refusal(400, '知识数据格式无效')
}
