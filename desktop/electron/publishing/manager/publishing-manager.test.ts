import { expect, test } from 'vitest'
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
})
