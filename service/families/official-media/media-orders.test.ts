/*
 * Drives the demo service through its API and checks wallets, orders and refusals against the
 * store behind it. The first test needs only the seeded data. The others share `start`, whose
 * clock moves only when `wait` is called, so the supplier's delays pass without real waiting.
 */
import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { DEMO_IDS } from '../../seed/accounts.ts'
import { call, signIn } from '../../testing.ts'
import { articlesOf } from '../content/articles.ts'
import { walletKey } from '../funds/money.ts'
import { mediaBalances } from './media-orders.ts'

const BASE = '/api/official-media'
const MINUTE_MS = 60_000

/**
 * `send` signs in anew and makes a new idempotency key for each call, and posts only when there is
 * a body. `wait` moves the clock that the service reads through the closure.
 */
async function start() {
  let now = Date.now()
  const service = createDemoService({ clock: () => now })
  const send = async (who: Parameters<typeof signIn>[1], path: string, body?: object) => {
    const { token } = await signIn(service, who)
    const headers = { 'idempotency-key': crypto.randomUUID() }
    return call(service, body ? 'POST' : 'GET', BASE + path, { token, body, headers })
  }
  return { store: service.store, send, wait: (ms: number) => (now += ms) }
}

test('every seeded wallet is the sum of its ledger, and what is frozen is what is open', () => {
  const { wallets, ledger, officialMedia } = createDemoService().store
  for (const [key, { balanceCents, heldCents }] of wallets) {
    const own = ledger.filter(({ accountId, asset }) => walletKey(accountId, asset) === key)
    expect([key, balanceCents, heldCents]).toEqual([
      key,
      own.reduce((sum, entry) => sum + entry.cents, 0),
      own.reduce((sum, entry) => sum + (entry.heldCents ?? 0), 0),
    ])
  }
  // Only these two states still hold money. Publishing captures it, and the other endings release
  // or refund it.
  const open = officialMedia.items.filter(({ state }) => /pending_review|processing/u.test(state))
  expect(wallets.get(walletKey(DEMO_IDS.user, 'media'))?.heldCents).toBe(
    open.reduce((sum, { cents }) => sum + cents, 0),
  )
})

test('a quote is good for one order, which the supplier publishes and may refund', async () => {
  const { store, send, wait } = await start()
  const contentId = articlesOf(store, DEMO_IDS.user)[0]?.id
  const quote = await send('user', '/quotes', {
    category: 'news',
    contentId,
    mediaIds: ['medium-62'],
  })
  const submit = () => send('user', '/submit', { quoteId: quote.body.id, remark: '' })
  // The first submission marks the quote as used, so the second gets 409 and places no order.
  expect([(await submit()).status, (await submit()).status]).toEqual([200, 409])

  const item = store.officialMedia.items.at(-1)!
  // Moving the clock changes no item by itself. The request after it lets the supplier's due steps
  // happen, and `item` is the store's own object, so it shows them.
  const after = async (minutes: number) => {
    wait(minutes * MINUTE_MS)
    await send('user', '/orders')
    return [item.state, ...Object.values(mediaBalances(store, DEMO_IDS.user))]
  }
  // The item costs 23.5. Publishing takes that from the frozen 283.5, leaving 260, and the refund
  // adds it to the free 1557, giving 1580.5.
  expect(await after(2)).toEqual(['processing', 1557, 283.5])
  expect(await after(30)).toEqual(['published', 1557, 260])
  const refund = { action: 'refund', expectedVersion: item.version, reason: '链接失效' }
  await send('platform', `/items/${item.id}/supplier-command`, refund)
  expect(await after(1)).toEqual(['refunded', 1580.5, 260])
})

test.each([
  ['shop', '/orders/order-1009', undefined, 404],
  ['shop', '/items/order-1009-1/action', { action: 'cancel', expectedVersion: 1 }, 404],
  ['user', '/items/order-1001-1/action', { action: 'refund', expectedVersion: 3 }, 403],
  ['user', '/items/order-1009-1/action', { action: 'cancel', expectedVersion: 2 }, 409],
  ['platform', '/items/order-1009-1/action', { action: 'refund', expectedVersion: 1 }, 409],
  ['user', '/admin/resources', undefined, 403],
  ['shop', '/quotes', {}, 403],
] as const)('%s is refused at %s', async (who, path, body, status) => {
  const { send } = await start()
  // The added reason keeps a write from failing on its text before it gets to the refusal under
  // test. Without a body it stays a GET.
  expect((await send(who, path, body && { ...body, reason: '试试' })).status).toBe(status)
})
