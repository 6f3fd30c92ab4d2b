import { BrowserWindow } from 'electron'
import { expect, test } from 'vitest'
import { startSites } from '../../../../../sites/server.ts'
import { prepareWindows } from '../../../accounts/window-testing.ts'
import { keepScriptsInTime, scriptedState, smallSite } from '../../window/testing.ts'
import { ARTICLE, LIST, listedPlatform, POST, RECEIPT } from '../testing.ts'
import { readPublishingResult } from './read-publishing-result.ts'

const DETAIL = 'https://www.zhihu.com/detail'

const site = smallSite()
prepareWindows(() => startSites([site]))
keepScriptsInTime()

function readList(state: object, script: string) {
  const page = JSON.stringify({ recheckVersion: 1, ...state })
  site.pages.set(LIST, `<body data-state='${page}'><script>${script}</script>`)
  site.pages.set(DETAIL, `<body data-state='{"recheckVersion":1,"state":"normal"}'>`)
  site.pages.set(POST, `<title>${ARTICLE.title}</title>`)
  const row = listedPlatform({ detail: (address) => (address === DETAIL ? POST : null) })
  return readPublishingResult(row, {
    record: { claim: { article: ARTICLE } },
    task: { createdAt: new Date().toISOString() },
    cookies: [],
    pageScripts: scriptedState('zhihu'),
    signal: new AbortController().signal,
    verify: () => {},
    isOthersReceipt: async () => false,
    captureFailure: false,
    pollMs: 20,
  })
}

test.each([`location = '${POST}'`, `open('${POST}')`, `location = '${DETAIL}'`])(
  'a row whose click does %s leads to the proof',
  async (action) => {
    const target = { x: 10, y: 10, width: 20, height: 20 }
    const row = { state: 'published-record', titleMatched: true, submittedAt: Date.now(), target }
    expect(await readList(row, `onclick = (event) => { if (event.isTrusted) ${action} }`)).toEqual(
      RECEIPT,
    )
    expect(BrowserWindow.getAllWindows()).toEqual([])
  },
)

test.each([POST, DETAIL])('a page that goes to %s by itself is stopped', async (address) => {
  const reading = readList({ state: 'not-found' }, `onload = () => (location = '${address}')`)
  await expect(reading).rejects.toMatchObject({ code: 'ZH_NAVIGATION_BLOCKED' })
  expect(site.timesAsked(address)).toBe(0)
})
