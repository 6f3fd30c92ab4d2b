import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import type { Knowledge } from '../brand/knowledge.ts'
import { escapeHtml } from '../content/article-text.ts'
import { ownedBy, ownWebsite, type Website, type WebsiteProduct } from './website-records.ts'

/** Lays knowledge out as a product's page. No model is asked, so it costs nothing. */
export function productPage(knowledge: readonly Knowledge[]) {
  const section = ({ title, content }: Knowledge) => [
    `<h2>${escapeHtml(title)}</h2>`,
    ...content.split(/\n+/u).map((line) => `<p>${escapeHtml(line)}</p>`),
  ]
  return {
    knowledgeIds: knowledge.map(({ id }) => id),
    content: knowledge.map(({ content }) => content).join('\n'),
    html: knowledge.flatMap(section).join('\n'),
    generated: true,
  }
}

/** The interface calls a product a category. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const reply = ({ products, ownerId }: Website) =>
    products
      .toSorted((a, b) => a.sortOrder - b.sortOrder)
      .map((product) => {
        const cover = store.albumImages.get(product.coverImageId)
        return { ...product, coverUrl: cover?.ownerId === ownerId ? cover.url : '' }
      })

  app.get('/website/categories', (c) => c.json(reply(ownWebsite(c, store))))

  app.get('/website/available-categories', (c) => {
    const knowledge = ownedBy(store.knowledge, ownWebsite(c, store).ownerId)
    return c.json({
      knowledgeItems: knowledge.map(({ id, title, updatedAt }) => ({ id, title, updatedAt })),
    })
  })

  app.put('/website/categories', async (c) => {
    const website = ownWebsite(c, store)
    const { categories } = await readBody(c)
    if (!isList(categories, isRecord, 0, 100)) throw new Refusal(400, '最多保存 100 个产品')
    const products = categories.map((sent) => readProduct(sent, website))
    const repeats = (member: 'key' | 'name') =>
      new Set(products.map((product) => product[member])).size < products.length
    if (repeats('key') || repeats('name')) throw new Refusal(400, '产品名称不能重复')
    website.products = products
    return c.json(reply(website))
  })

  app.post('/website/generate-product-page', async (c) => {
    const website = ownWebsite(c, store)
    const { categoryKey, categoryName, knowledgeIds, coverImageId = '' } = await readBody(c)
    const product = found(website.products.find(({ key }) => key === categoryKey))
    if (
      !isName(categoryName) ||
      !isList(knowledgeIds, isName, 1, 20) ||
      !isText(coverImageId, 0, 200)
    ) {
      throw new Refusal(400, '请填写产品名称并选择 1 至 20 条知识')
    }
    // A product may still name knowledge that is gone, which the user can't untick.
    const own = ownedBy(store.knowledge, website.ownerId)
    const knowledge = knowledgeIds.flatMap((id) => own.find((item) => item.id === id) ?? [])
    if (knowledge.length === 0) throw new Refusal(400, '所选知识条目已被删除，请重新选择')
    const updatedAt = store.now().toISOString()
    return c.json(
      Object.assign(product, productPage(knowledge), {
        name: categoryName,
        coverImageId,
        updatedAt,
      }),
    )
  })

  return app
}

function readProduct(sent: Record<string, unknown>, website: Website): WebsiteProduct {
  const { key, name, knowledgeIds, coverImageId, content, html, sortOrder } = sent
  const isValid =
    isText(key, 1, 80) &&
    /^[\w-]+$/u.test(key) &&
    isName(name) &&
    isList(knowledgeIds, isName, 0, 20) &&
    isText(coverImageId, 0, 200) &&
    typeof content === 'string' &&
    typeof html === 'string' &&
    isWhole(sortOrder, 0, 1_000_000)
  if (!isValid) throw new Refusal(400, '产品配置无效')
  // The time is that of the last build: if a save moved it, no product would ever be stale.
  const { id = crypto.randomUUID(), updatedAt = '' } =
    website.products.find((product) => product.key === key) ?? {}
  const flags = { visible: sent.visible !== false, generated: sent.generated === true }
  return {
    id,
    key,
    name,
    knowledgeIds,
    coverImageId,
    content,
    html,
    sortOrder,
    updatedAt,
    ...flags,
  }
}
