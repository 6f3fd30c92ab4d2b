import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { DEMO_IDS } from '../../seed/accounts.ts'
import { call, signIn } from '../../testing.ts'

const { agent, partner, user, shop } = DEMO_IDS

test.each<[string, 'platform' | 'agent' | 'partner', string, object, number]>([
  [
    'more than the operator has',
    'partner',
    'media-balance/transfer',
    { toUserId: user, amount: 4_200.01 },
    402,
  ],
  [
    'to deduct what is held back',
    'platform',
    'media-balance/deduct',
    { userId: user, amount: '1600' },
    402,
  ],
  [
    'an amount with three decimals',
    'platform',
    'credits/recharge',
    { userId: user, amount: '1.234' },
    400,
  ],
  ['money from nowhere', 'agent', 'media-balance/grant', { userId: user, amount: '1' }, 403],
  ['an account of others', 'partner', 'credits/recharge', { userId: shop, amount: '1' }, 404],
  ['a transfer to oneself', 'agent', 'credits/recharge', { userId: agent, amount: '1' }, 404],
  [
    'to deduct without a model of its own',
    'partner',
    'credits/deduct',
    { userId: user, amount: '1' },
    403,
  ],
])('refuses %s and moves nothing', async (_what, operator, path, body, status) => {
  const service = createDemoService()
  const { token } = await signIn(service, operator)
  const wallets = new Map(service.store.wallets)
  expect((await call(service, 'POST', `/api/${path}`, { token, body })).status).toBe(status)
  expect(service.store.wallets).toEqual(wallets)
})

test('a disabled account gets no transfer, an expired one with a new expiry does', async () => {
  const service = createDemoService()
  const { token } = await signIn(service, 'agent')
  const target = service.store.accounts.get(partner)!
  target.expiresAt = '2020-01-01T00:00:00.000Z'
  const recharge = (expiryDays?: number) =>
    call(service, 'POST', '/api/credits/recharge', {
      token,
      body: { userId: partner, amount: '5', expiryDays },
    })
  expect((await recharge()).status).toBe(409)
  expect((await recharge(30)).status).toBe(200)
  expect((await recharge()).status).toBe(200)
  target.status = 'disabled'
  expect((await recharge(30)).status).toBe(409)
})
