/*
 * Checks, with a stubbed `fetch`, that each funds action is posted to its own address with the
 * request id as idempotency key and the right name for the target.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { funds, type FundsAction } from './funds.ts'

afterEach(() => vi.unstubAllGlobals())

test.each<[FundsAction, string, object]>([
  ['recharge', '/api/credits/recharge', { userId: 'u1', expiryDays: 30 }],
  ['deduct', '/api/credits/deduct', { userId: 'u1' }],
  ['media-grant', '/api/media-balance/grant', { userId: 'u1' }],
  ['media-deduct', '/api/media-balance/deduct', { userId: 'u1' }],
  ['media-transfer', '/api/media-balance/transfer', { toUserId: 'u1' }],
])('%s goes to its own address under the id of the attempt', async (action, address, target) => {
  const send = vi.fn<typeof fetch>(async () => Response.json({ ok: true }))
  vi.stubGlobal('fetch', send)
  const order = { requestId: 'r1', action, targetId: 'u1', amount: '5.00', reason: '续费' }
  // Every action is given 30 days, yet only the recharge row expects them in the body, so the
  // others must drop the field.
  await funds.accountFundsOperation({ ...order, expiryDays: 30 })

  // The fallbacks let a run without any request end in a failed comparison, not a destructuring
  // error.
  const [sentTo, { method, headers, body } = {}] = send.mock.calls[0] ?? []
  expect([sentTo, method, new Headers(headers).get('Idempotency-Key')]).toEqual([
    address,
    'POST',
    'r1',
  ])
  expect(JSON.parse(String(body))).toEqual({ ...target, amount: '5.00', reason: '续费' })
})
