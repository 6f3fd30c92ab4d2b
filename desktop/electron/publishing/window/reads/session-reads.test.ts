import { expect, onTestFinished, test, vi } from 'vitest'
import { startSites } from '../../../../../sites/server.ts'
import { prepareWindows } from '../../../accounts/window-testing.ts'
import { cookie, failure, openWindow, smallSite } from '../testing.ts'

const site = smallSite()
prepareWindows(() => startSites([{ ...site, hosts: ['mp.sohu.com'] }]))

test("Sohu's cookies name the owner of a login only if its server knows that account", async () => {
  const accounts = 'https://mp.sohu.com/mpbp/bp/account/listV2'
  const serve = (id: number) =>
    site.pages.set(accounts, () => {
      const accountInfos = [{ id, status: 1, nickName: '净水' }]
      return Response.json({ code: 2_000_000, data: { data: [{ accountInfos }] } })
    })
  const chosen = encodeURIComponent(JSON.stringify({ id: 1, status: 1 }))
  const cookies = [cookie('ppinf', '7', '.sohu.com'), cookie('mpCreatorId', chosen, '.sohu.com')]
  const browser = await openWindow({ platformKey: 'sohu', cookies })
  serve(1)
  expect(await browser.loginOwner()).toEqual({})

  serve(2)
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const answer = browser.loginOwner().catch((error: unknown) => error)
  await vi.waitFor(() => expect(site.timesAsked(accounts)).toBe(2))
  vi.setSystemTime(Date.now() + 10_000)
  expect(await answer).toEqual(failure('PUBLISH_ACCOUNT_SESSION_CHANGED'))
})
