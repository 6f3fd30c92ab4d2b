import { isRecord } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { isList, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { sha256Hex } from '../../support/bytes.ts'
import { changeMedium, isInScope } from './media-catalogue.ts'
import { markupFor, readCents } from './media-pricing.ts'
import type { Medium } from './media-records.ts'
import { amountText } from './media-replies.ts'

/** Gives the markup of each medium that a rule is about. */
type Rule = (medium: Medium) => number | undefined

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/official-media/admin/pricing')

  const plan = (sent: unknown) => {
    const rule = readRule(sent)
    const matched = [...store.officialMedia.catalogue.values()].flatMap((medium) => {
      const markupCents = rule(medium)
      return markupCents === undefined ? [] : [{ medium, markupCents }]
    })
    const changes = matched.filter(({ medium, markupCents }) => medium.markupCents !== markupCents)
    const prices = changes.map(({ medium, markupCents }) => medium.purchaseCents + markupCents)
    return {
      changes,
      state: JSON.stringify([sent, matched.map(({ medium }) => [medium.id, medium.version])]),
      summary: {
        matched: matched.length,
        changed: changes.length,
        min: prices.length > 0 ? amountText(Math.min(...prices)) : '',
        max: prices.length > 0 ? amountText(Math.max(...prices)) : '',
        samples: changes
          .slice(0, 5)
          .map(({ medium: { id, name, purchaseCents }, markupCents }) => ({
            id,
            name,
            purchase: amountText(purchaseCents),
            markup: amountText(markupCents),
            amount: amountText(purchaseCents + markupCents),
          })),
      },
    }
  }

  app.post('/preview', async (c) => {
    caller(c, 'platform')
    const { summary, state } = plan(await readBody(c))
    return c.json({ ...summary, snapshot: await sha256Hex(state) })
  })

  app.post('/apply', async (c) => {
    caller(c, 'platform')
    const { requestId, rule, snapshot } = await readBody(c)
    const { changes, summary, state } = plan(rule)
    // Other requests go on while the digest is made, so the state is looked at once more.
    if (snapshot !== (await sha256Hex(state)) || plan(rule).state !== state) {
      throw new Refusal(409, '预览后目录已变化，请重新预览', 'VERSION_CONFLICT')
    }
    for (const { medium, markupCents } of changes) changeMedium(store, medium, { markupCents })
    return c.json({ ...summary, snapshot, requestId, updated: changes.length })
  })

  return app
}

function readRule(sent: unknown): Rule {
  const { kind, scope, percent, tiers, provinces } = isRecord(sent) ? sent : {}
  if (kind === 'percent' && isRecord(scope)) {
    const hundredths = readCents(percent)
    return (medium) =>
      isInScope(medium, scope) ? markupFor(medium.purchaseCents, hundredths, 0) : undefined
  }
  if (kind === 'tiers' && isList(tiers, isRecord, 1, 20)) return readTiers(tiers)
  if (kind === 'province' && isList(provinces, isRecord, 1, 40)) return readProvinces(provinces)
  throw new Refusal(400, '差价规则无效')
}

function readTiers(sent: Record<string, unknown>[]): Rule {
  const tiers = sent.map(({ min, max, mode, value }) => ({
    min: readCents(min),
    max: max === '' ? Infinity : readCents(max),
    hundredths: mode === 'percent' ? readCents(value) : 0,
    fixedCents: mode === 'percent' ? 0 : readCents(value),
  }))
  if (tiers.some(({ min, max }, index) => min > max || min <= (tiers[index - 1]?.max ?? -1))) {
    throw new Refusal(400, '价格区间须从低到高排列且不能重叠，不封顶的一档只能放在最后')
  }
  return ({ purchaseCents }) => {
    const tier = tiers.find(({ min, max }) => min <= purchaseCents && purchaseCents <= max)
    return tier && markupFor(purchaseCents, tier.hundredths, tier.fixedCents)
  }
}

function readProvinces(sent: Record<string, unknown>[]): Rule {
  const rows = new Map(
    sent.map(({ area, percent, fixed }) => [area, [readCents(percent), readCents(fixed)] as const]),
  )
  if (rows.size < sent.length || rows.has('')) throw new Refusal(400, '省份不能为空或重复')
  return ({ area, purchaseCents }) => {
    const row = rows.get(area)
    return row && markupFor(purchaseCents, ...row)
  }
}
