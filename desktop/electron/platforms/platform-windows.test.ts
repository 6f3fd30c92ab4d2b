import { expect, test, vi } from 'vitest'
import { startSites } from '../../../sites/server.ts'
import { prepareWindows } from '../accounts/window-testing.ts'
import {
  EDITOR,
  HOST,
  inPage,
  keepScriptsInTime,
  leavePage,
  openAt,
  scriptedState,
  setState,
  shiftHostClock,
  smallSite,
} from '../publishing/window/testing.ts'
import { BILIBILI_PAGES } from './bilibili/bilibili-window.ts'
import { DAYU_PAGES } from './dayu/dayu-window.ts'
import { NETEASE_PAGES } from './netease/netease-window.ts'
import { SOHU_PAGES } from './sohu/sohu-window.ts'
import { TOUTIAO_PAGES } from './toutiao/toutiao-window.ts'
import { WECHAT_MP_PAGES } from './wechat_mp/wechat-mp-window.ts'
import { XIAOHONGSHU_PAGES } from './xiaohongshu/xiaohongshu-pages.ts'
import { ZHIHU_PAGES } from './zhihu/zhihu-window.ts'

/** What single platforms ask of the window that they share with all others. */

const site = smallSite()
prepareWindows(() => startSites([site]))
keepScriptsInTime()

const since = Date.now()
const query = { title: '标题', now: since, since }
const ROW = {
  recheckVersion: 1,
  state: 'published-record',
  titleMatched: true,
  submittedAt: since - 120_000,
  target: { x: 10, y: 10, width: 20, height: 20 },
}

test("Bilibili's row is scrolled into view first", async () => {
  const browser = await openAt('https://member.bilibili.com/', {
    ...BILIBILI_PAGES,
    pageScripts: scriptedState('bilibili'),
    commandFunction: `function () {
      document.body.dataset.state = '${JSON.stringify(ROW)}'
      return { ready: true, action: 'open-result', step: 'result' }
    }`,
  })
  await setState(browser, { ...ROW, target: undefined })
  await expect.poll(() => browser.openRecheckResult(query)).toBe(true)
})

test("NetEase's list is reloaded, unless somebody has typed into it", async () => {
  const home = 'https://mp.163.com/'
  site.pages.set(home, '<input>')
  const browser = await openAt(`${home}#/content-manage`, {
    ...NETEASE_PAGES,
    pageScripts: scriptedState('netease'),
  })
  await setState(browser, { state: 'not-found', neteaseRecheckVersion: 1 })
  await inPage(browser, `document.querySelector('input').value = '写'`)
  expect(await browser.refreshNeteaseResult(query)).toBe(false)
  await inPage(browser, `document.querySelector('input').value = ''`)
  await expect.poll(() => browser.refreshNeteaseResult(query)).toBe(true)
  await vi.waitFor(() => expect(site.timesAsked(home)).toBe(2))
})

const LIST = 'https://mp.toutiao.com/profile_v4/graphic/articles'

test("Toutiao's list is reloaded only after an authorised, confirmed submission", async () => {
  const isAuthorized = vi.fn(() => true)
  const browser = await openAt(LIST, {
    ...TOUTIAO_PAGES,
    pageScripts: scriptedState('toutiao', { isAuthorized }),
  })
  expect(await browser.refreshSubmittedResult(true)).toBe(false)
  shiftHostClock(61_000)
  expect(await browser.refreshSubmittedResult(false)).toBe(false)
  isAuthorized.mockReturnValueOnce(false)
  expect(await browser.refreshSubmittedResult(true)).toBe(false)
  expect(await browser.refreshSubmittedResult(true)).toBe(true)
  expect([site.timesAsked(LIST), browser.diagnostic().waitRefreshAttempts]).toEqual([2, 1])
})

test("Zhihu's article opens in the window that the user was handed, where it is watched for", async () => {
  const article = `${HOST}/p/1`
  const gateNavigation = (address: string) => address === article
  const browser = await openAt(EDITOR, { ...ZHIHU_PAGES, gateNavigation })
  await browser.retain('失败')
  leavePage(browser, `void window.open('${article}')`)
  await expect.poll(() => browser.retainedUrl()).toBe(article)
})

test.each([
  { pages: SOHU_PAGES, code: 'SH_REALNAME_REQUIRED', text: '搜狐账号尚未完成实名认证' },
  { pages: XIAOHONGSHU_PAGES, code: 'XHS_PUBLICATION_UNCONFIRMED', text: '请确认发布结果：' },
])(
  'a window of $pages.name that is handed over for $code says so',
  async ({ pages, code, text }) => {
    const browser = await openAt(EDITOR, { name: pages.name, handoffTexts: pages.handoffTexts })
    await browser.retain('失败', { code })
    const notice = `document.querySelector('aside#vyr-publishing-error')?.textContent`
    await expect.poll(() => inPage(browser, notice)).toContain(text)
  },
)

test.each([
  { pages: WECHAT_MP_PAGES, path: '/cgi-bin/appmsgpublish?sub=list', isAllowed: true },
  { pages: WECHAT_MP_PAGES, path: '/cgi-bin/appmsgpublish?sub=preview', isAllowed: false },
  { pages: DAYU_PAGES, path: '/dashboard/article/write', isAllowed: true },
  { pages: DAYU_PAGES, path: '/dashboard/article/write?id=1', isAllowed: false },
])('$pages.name may reload $path while it waits: $isAllowed', ({ pages, path, isAllowed }) => {
  expect(pages.isReloadable(`https://${pages.commandHosts[0]}${path}`)).toBe(isAllowed)
})
