import { expect, test, vi } from 'vitest'
import { OWNER, publishingScene } from '../testing.ts'

test("the accounts of this computer are the present user's, as they are now", async () => {
  const { vault, authorize, startHost } = await publishingScene()
  const { manager, context } = startHost()
  const platformsOf = async (ownerId: string) => {
    const accounts = await manager.localAccounts({ ...context, ownerId })
    return accounts.map(({ platformKey }) => platformKey)
  }
  await authorize('zhihu')
  expect([await platformsOf(OWNER), await platformsOf('another')]).toEqual([['zhihu'], []])
  expect(await platformsOf(OWNER)).toEqual(['zhihu'])
  await authorize('csdn')
  expect(await platformsOf(OWNER)).toEqual(['zhihu', 'csdn'])
  await vault.remove(OWNER, 'demo-account-zhihu')
  expect(await platformsOf(OWNER)).toEqual(['csdn'])

  const login = (await vault.read(OWNER, 'demo-account-csdn'))!
  await vault.save(OWNER, { ...login, pendingSync: { id: 'sync' } })
  expect(await platformsOf(OWNER)).toEqual([])
  await vault.markSynced(OWNER, login.accountId, 'sync')
  expect(await platformsOf(OWNER)).toEqual(['csdn'])
  await vault.removeUnbound(OWNER, [{ accountId: login.accountId, isUnbound: true }])
  expect(await platformsOf(OWNER)).toEqual([])
})

test('an account that is bound while the others are read is not missed for good', async () => {
  const { vault, authorize, startHost } = await publishingScene()
  const { manager, context } = startHost()
  const list = vi.spyOn(vault, 'list')
  list.mockImplementationOnce(async () => {
    await authorize('zhihu')
    return []
  })
  expect(await manager.localAccounts(context)).toEqual([])
  expect(await manager.localAccounts(context)).toHaveLength(1)
})
