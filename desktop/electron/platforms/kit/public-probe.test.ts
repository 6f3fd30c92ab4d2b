import { BrowserWindow } from 'electron'
import { expect, test, vi } from 'vitest'
import { startSites } from '../../../../sites/server.ts'
import { prepareWindows } from '../../accounts/window-testing.ts'
import { LOOKS_AT_RESULT } from '../../publishing/window/command-traits.ts'
import { HOST, keepScriptsInTime, packScripts, smallSite } from '../../publishing/window/testing.ts'
import { probePublicPage, type ProbeOptions } from './public-probe.ts'

const POST = `${HOST}/p/1`
const MATCH = { matches: true, url: POST }

const site = smallSite()
prepareWindows(() => startSites([site]))
keepScriptsInTime()

/** Its `public` answers what the page's title holds, and tells the site that it was asked. */
async function probe(url: string, options: Partial<ProbeOptions> = {}) {
  const answer = await probePublicPage(
    {
      platformKey: 'zhihu',
      name: '知乎',
      errorPrefix: 'ZH',
      commands: { public: LOOKS_AT_RESULT },
      commandHosts: ['zhuanlan.zhihu.com'],
      commandFunction: `function () {
        const answer = JSON.parse(document.title || '{}')
        document.dispatchEvent(new Event('compared'))
        return answer
      }`,
      canonical: (address) => /^https:\/\/zhuanlan\.zhihu\.com\/p\/\d+/u.exec(address)?.[0] ?? null,
    },
    url,
    { spec: {}, cookies: [], pollMs: 10, timeoutMs: 25_000, ...options },
  )
  expect(BrowserWindow.getAllWindows()).toEqual([])
  return answer
}

const answering = (answer: object) => `<title>${JSON.stringify(answer)}</title>`
const onceCompared = (code: string) =>
  `<script>document.addEventListener('compared', () => { ${code} })</script>`

test('an article that renders late is found in the same window', async () => {
  const render = onceCompared(`document.title = '${JSON.stringify(MATCH)}'`)
  site.pages.set(POST, answering({ matches: true, url: `${HOST}/p/2` }) + render)
  expect(await probe(`${POST}?from=share`)).toEqual(MATCH)
  expect(site.timesAsked(POST)).toBe(1)
})

test('a probe outlives the run whose page scripts it uses', async () => {
  site.pages.set(POST, answering(MATCH))
  const pageScripts = packScripts(
    'zhihu',
    {},
    { beforeCommand: () => Promise.reject(new Error('ended')) },
  )
  expect(await probe(POST, { pageScripts })).toEqual(MATCH)
})

test('a popup of the probed page is shown to nobody', async () => {
  site.pages.set(POST, `<script>open('about:blank')</script>`)
  const stop = new AbortController()
  const probing = probe(POST, { signal: stop.signal }).catch(() => {})
  const popup = await vi.waitUntil(() =>
    BrowserWindow.getAllWindows().find((window) => window.getParentWindow()),
  )
  expect(popup.isVisible()).toBe(false)
  stop.abort()
  await probing
})

test('no window opens for an address that names no post', async () => {
  const openWindow = vi.fn()
  expect(await probe(`${HOST}/write`, { openWindow })).toBeNull()
  expect(openWindow).not.toHaveBeenCalled()
})

test.each([
  [`${HOST}/p/2`, 0],
  [`${POST}?again`, 1],
])('a redirect to %s ends the probe with nothing', async (address, timesAsked) => {
  site.pages.set(POST, () => Response.redirect(address, 302))
  site.pages.set(address, answering(MATCH))
  expect(await probe(POST)).toBeNull()
  expect(site.timesAsked(address)).toBe(timesAsked)
})

test('a page that never shows the article ends it with nothing', async () => {
  site.pages.set(POST, answering({ matches: false, url: POST }))
  expect(await probe(POST, { timeoutMs: 1000 })).toBeNull()
})

test("only the caller's own stop is thrown", async () => {
  const stop = new AbortController()
  const reason = new Error('stopped')
  site.pages.set(POST, () => (stop.abort(reason), new Response('')))
  await expect(probe(POST, { signal: stop.signal })).rejects.toBe(reason)
})
