import { bindAccount } from './client/accounts.ts'
import { SECOND } from './client/clock.ts'
import { expect, test } from './client/fixtures.ts'

test('a stored login is refreshed only once its platform has vouched for it', async ({
  signedIn,
  sites,
  clock,
}) => {
  const { id: rowId, accountId, platformKey } = await bindAccount(signedIn, 'bilibili')
  const unknown = { kind: 'refused', status: 200, body: { code: -101 } } as const
  sites.faults.add('GET api.bilibili.com/x/web-interface/nav', unknown, Infinity)
  const { operationId } = await signedIn.ask('auth', 'start', {
    platformKey,
    accountId,
    rowId,
    requestId: 'refresh',
    freshProfile: false,
  })
  const status = async () => (await signedIn.ask('auth', 'status', operationId)).status
  await (await signedIn.window({ address: 'member.bilibili.com' })).see('h1')
  expect(await status()).toBe('waiting')

  sites.faults.clear()
  await clock.advance(5 * SECOND)
  await expect.poll(status).toBe('ready')
})
