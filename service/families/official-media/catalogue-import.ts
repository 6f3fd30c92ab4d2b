import { isRecord } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { readAmount } from '../funds/money.ts'
import { addMedium, changeMedium, readDescription } from './media-catalogue.ts'
import { readFirstMarkup } from './media-pricing.ts'
import { EMPTY_PROFILE, type Offer } from './media-records.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/official-media/admin')
  const { catalogue, supplier } = store.officialMedia

  const findMedium = (externalId: string) =>
    [...catalogue.values()].find((medium) => medium.externalId === externalId)

  /** A known medium only gets its new cost; a new one begins disabled. */
  const takeOver = (offers: readonly Offer[], pricing: unknown) => {
    const firstMarkup = readFirstMarkup(isRecord(pricing) ? pricing : {})
    const counts = { inserted: 0, updated: 0 }
    for (const offer of offers) {
      const { purchaseCents } = offer
      const known = findMedium(offer.externalId)
      if (!known) {
        addMedium(store, offer, firstMarkup(purchaseCents), false)
        counts.inserted += 1
      } else if (known.purchaseCents !== purchaseCents) {
        changeMedium(store, known, { purchaseCents })
        counts.updated += 1
      }
    }
    return counts
  }

  app.post('/catalog-import', async (c) => {
    caller(c, 'platform')
    const { rows, pricing } = await readBody(c)
    if (!isList(rows, isRecord, 1, 50_000)) throw new Refusal(400, '价目表没有可导入的内容')
    return c.json({ total: rows.length, ...takeOver(rows.map(readOffer), pricing) })
  })

  app.post('/catalog-sync', async (c) => {
    caller(c, 'platform')
    const { pricing, updatedSince } = await readBody(c)
    store.officialMedia.assertSupplierReady()
    if (supplier.offers.length === 0)
      throw new Refusal(502, '供应商目录为空', 'MEDIA_CATALOG_EMPTY')
    const since = typeof updatedSince === 'string' ? Date.parse(updatedSince) : 0
    const offers = supplier.offers.filter(({ changedAt }) => Date.parse(changedAt) >= since)
    const counts = takeOver(offers, pricing)
    const gone = supplier.delisted
      .flatMap((id) => findMedium(id) ?? [])
      .filter((one) => one.enabled)
    for (const medium of gone) changeMedium(store, medium, { enabled: false })
    return c.json({ fetched: offers.length, ...counts, disabled: gone.length, rejected: 0 })
  })

  return app
}

function readOffer(row: Record<string, unknown>, index: number): Offer {
  const { externalId, supplierAmount, profile } = row
  // Numbers arrive as empty texts, and rows without a number of their own would all be one medium.
  if (!isName(externalId) || !supplierAmount) {
    throw new Refusal(400, `第 ${index + 1} 行缺少媒体编号或采购价（须为文本）`)
  }
  return {
    ...readDescription(row),
    externalId,
    purchaseCents: readAmount(supplierAmount),
    placements: [],
    profile: { ...EMPTY_PROFILE, ...(isRecord(profile) && profile) },
  }
}
