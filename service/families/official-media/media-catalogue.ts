import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { assertCurrent, found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { readAmount } from '../funds/money.ts'
import { markupFor, readCents } from './media-pricing.ts'
import { CATEGORIES, EMPTY_PROFILE, type Medium, type Offer } from './media-records.ts'
import { adminMediumReply, holds, limitedPage, mediumReply, priceOf } from './media-replies.ts'

type Query = Record<string, string | undefined>

/** Each gives a number by which media are put in rising order; the price settles ties. */
const SORTS = new Map<string, (medium: Medium) => number>([
  ['authority', ({ verification }) => verification?.rank ?? 7],
  ['price-desc', (medium) => -priceOf(medium)],
  ['pc', ({ profile }) => -profile.pcWeight],
  ['mobile', ({ profile }) => -profile.mobileWeight],
  ['fans', ({ profile }) => -profile.fans],
  ['reading', ({ profile }) => -profile.reading],
])

/** The platforms for which the supplier has a category of their own. */
const SUPPLIER_CATEGORIES = new Map([
  ['微信公众号', 'wechat'],
  ['微博', 'weibo'],
  ['小红书', 'xiaohongshu'],
  ['短视频', 'short_video'],
])

export function addMedium(store: Store, offer: Offer, markupCents: number, enabled: boolean) {
  const { catalogue } = store.officialMedia
  const now = store.now().toISOString()
  const id = `medium-${catalogue.size + 1}`
  const medium = { ...offer, id, markupCents, enabled, version: 1, createdAt: now, updatedAt: now }
  catalogue.set(id, medium)
  return medium
}

/** Every change makes a new version, which ends the quotes that hold the old one. */
export function changeMedium(store: Store, medium: Medium, change: Partial<Medium>): Medium {
  const updatedAt = store.now().toISOString()
  return Object.assign(medium, change, { version: medium.version + 1, updatedAt })
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/official-media')
  const { catalogue, settings } = store.officialMedia

  app.get('/media/:category', (c) => {
    const isOpen = caller(c, 'user').officialMediaEnabled === true && settings.enabled
    const category = c.req.param('category')
    const query = c.req.query()
    const rank = SORTS.get(query.sort ?? '') ?? (() => 0)
    const media = [...catalogue.values()]
      .filter((medium) => medium.enabled && medium.category === category && fits(medium, query))
      .toSorted((a, b) => rank(a) - rank(b) || priceOf(a) - priceOf(b))
    const { rows, paging } = limitedPage(c, media)
    return c.json({
      ...paging,
      category,
      enabled: isOpen,
      media: rows.map((row) => mediumReply(row)),
    })
  })

  app.get('/admin/resources', (c) => {
    caller(c, 'platform')
    const { keyword, area, enabled, tier, category } = c.req.query()
    const media = [...catalogue.values()].filter(
      (medium) =>
        holds(keyword, medium.name, medium.platform, medium.area, medium.remark) &&
        isInScope(medium, { category, area, enabled }) &&
        (!tier || medium.verification?.tier === tier),
    )
    const { rows, paging } = limitedPage(c, media.toReversed())
    return c.json({
      ...paging,
      category: category ?? 'all',
      enabled: settings.enabled,
      media: rows.map(adminMediumReply),
    })
  })

  app.post('/admin/resources', async (c) => {
    caller(c, 'platform')
    const { cents, enabled, ...described } = readDraft(await readBody(c))
    const offer = { ...described, externalId: '', placements: [], profile: EMPTY_PROFILE }
    return c.json(
      adminMediumReply(addMedium(store, { ...offer, purchaseCents: cents }, 0, enabled)),
    )
  })

  app.patch('/admin/resources/:id', async (c) => {
    caller(c, 'platform')
    const body = await readBody(c)
    const medium = found(catalogue.get(c.req.param('id')))
    assertCurrent(body.expectedVersion, medium.version)
    const { cents, ...described } = readDraft(body)
    const markupCents = cents - medium.purchaseCents
    if (markupCents < 0) throw new Refusal(400, '售价不能低于采购价')
    return c.json(adminMediumReply(changeMedium(store, medium, { ...described, markupCents })))
  })

  app.post('/admin/resources/:id/markup', async (c) => {
    caller(c, 'platform')
    const { expectedVersion, percent, fixed } = await readBody(c)
    const medium = found(catalogue.get(c.req.param('id')))
    assertCurrent(expectedVersion, medium.version)
    const markupCents = markupFor(medium.purchaseCents, readCents(percent), readCents(fixed))
    return c.json(adminMediumReply(changeMedium(store, medium, { markupCents })))
  })

  app.post('/admin/resources/enable-deliverable', async (c) => {
    caller(c, 'platform')
    const { category } = await readBody(c)
    const { delisted } = store.officialMedia.supplier
    const media = [...catalogue.values()].filter(
      (medium) =>
        !medium.enabled &&
        medium.externalId !== '' &&
        !delisted.includes(medium.externalId) &&
        (SUPPLIER_CATEGORIES.get(medium.platform) ?? medium.category) === category,
    )
    for (const medium of media) changeMedium(store, medium, { enabled: true })
    return c.json({ enabled: media.length })
  })

  return app
}

function fits(medium: Medium, query: Query): boolean {
  const { profile, verification } = medium
  const is = (name: string, ...values: string[]) => !query[name] || values.includes(query[name])
  const price = priceOf(medium)
  return (
    holds(query.keyword, medium.name, medium.externalId) &&
    holds(query.remark, medium.remark) &&
    is('area', medium.area) &&
    is('channel', medium.platform, ...profile.channels) &&
    is('ai', ...profile.ai) &&
    is('tier', verification?.tier ?? '') &&
    is('vFlag', String(profile.vFlag), profile.vFlag > 0 ? 'any' : '') &&
    (['portal', 'inclusion', 'link', 'contact', 'weekend', 'official'] as const).every((name) =>
      is(name, profile[name]),
    ) &&
    (!query.priceMin || price >= readCents(query.priceMin)) &&
    (!query.priceMax || price <= readCents(query.priceMax))
  )
}

export function isInScope(medium: Medium, scope: Record<string, unknown>): boolean {
  const { category, area, enabled } = scope
  return (
    (!category || medium.category === category) &&
    (typeof area !== 'string' || holds(area, medium.area)) &&
    (!enabled || medium.enabled === (enabled === '1'))
  )
}

/** What a draft and a row of a price list have in common. */
export function readDescription(sent: Record<string, unknown>) {
  const { category, name, platform, area, remark, caseLink, entranceLink } = sent
  if (
    !oneOf(CATEGORIES)(category) ||
    !isText(name, 1, 200) ||
    name.trim() === '' ||
    !isText(platform, 0, 100) ||
    !isText(area, 0, 100) ||
    !isText(remark, 0, 1000) ||
    !isText(caseLink, 0, 2048) ||
    !isText(entranceLink, 0, 2048)
  ) {
    throw new Refusal(400, '媒体资料不完整或过长')
  }
  return { category, name, platform, area, remark, caseLink, entranceLink }
}

function readDraft(body: Record<string, unknown>) {
  return {
    ...readDescription(body),
    cents: readAmount(body.amount),
    enabled: body.enabled === true,
  }
}
