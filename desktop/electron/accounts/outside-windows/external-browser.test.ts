import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { BrowserWindow, session, type WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import {
  applyExternalBrowserIdentity,
  configureExternalBrowserSession,
  externalWindowOpenable,
} from './external-browser.ts'
import { bindExternalBrowserPopups } from './external-popups.ts'
import { prepareWindows } from '../window-testing.ts'

const REDIRECTS: Record<string, string> = {
  '/site/leaving': '/outside',
  '/site/writing': '/site/editor',
}

/** The headers of the last request for each path. */
const requests = new Map<string, IncomingHttpHeaders>()
const server = createServer((request, response) => {
  const path = request.url ?? ''
  requests.set(path, request.headers)
  const location = REDIRECTS[path]
  if (location) response.writeHead(302, { location }).end()
  else response.setHeader('content-type', 'text/html').end('<title>site</title>')
})
let origin = ''
prepareWindows(async () => {
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    switches: [],
    async close() {
      server.closeAllConnections()
      server.close()
    },
  }
})

async function openSite() {
  const browserSession = session.fromPartition(`vyr-test-${crypto.randomUUID()}`)
  const userAgent = configureExternalBrowserSession(
    browserSession,
    session.defaultSession.getUserAgent(),
  )
  const window = new BrowserWindow({ show: false, webPreferences: { session: browserSession } })
  const page = window.webContents
  await applyExternalBrowserIdentity(browserSession, page, userAgent)
  const onDeny = vi.fn<(address: string) => void>()
  bindExternalBrowserPopups(page, {
    parent: window,
    name: '平台',
    browserSession,
    userAgent,
    allow: (address) => address.startsWith(`${origin}/site`),
    onDeny,
    onNavigate: (address) => address.endsWith('/editor'),
  })
  await page.loadURL(`${origin}/site`)
  return { window, page, onDeny }
}

async function openPopup(opener: WebContents, path: string): Promise<BrowserWindow> {
  const created = once(opener, 'did-create-window')
  await opener.executeJavaScript(`void window.open('${path}')`)
  const [popup] = (await created) as [BrowserWindow]
  await vi.waitFor(() => expect(popup.webContents.getURL()).toBe(`${origin}${path}`))
  return popup
}

test('pages and servers see one plain browser, in popups too', async () => {
  const { page } = await openSite()
  const popup = await openPopup(page, '/site/popup')
  for (const [shown, path] of [
    [page, '/site'],
    [popup.webContents, '/site/popup'],
  ] as const) {
    const userAgent = await shown.executeJavaScript('navigator.userAgent')
    expect(userAgent).toMatch(/like Gecko\) Chrome\/[\d.]+ Safari\/[\d.]+$/u)
    expect(requests.get(path)).toMatchObject({
      'user-agent': userAgent,
      'accept-language': expect.stringMatching(/^zh-CN,zh/u),
    })
  }
})

test('popups are held to what their page may show, to any depth', async () => {
  const { window, page, onDeny } = await openSite()
  const popup = await openPopup(page, '/site/popup')
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 2000)
  const second = await openPopup(popup.webContents, '/site/second')
  expect(popup.getParentWindow()).toBe(window)
  expect(second.getParentWindow()).toBe(window)

  const { webContents } = second
  for (const path of ['/outside', '/site/leaving', '/site/editor', '/site/writing']) {
    await webContents.executeJavaScript(`void (location.href = '${path}')`)
  }
  await webContents.executeJavaScript(`void window.open('/outside')`)
  await vi.waitFor(() => expect(onDeny).toHaveBeenCalledWith(`${origin}/outside`))
  await webContents.executeJavaScript(`void window.open('/site/editor')`)
  await webContents.executeJavaScript(`void (location.href = '/site/allowed')`)
  await vi.waitFor(() => expect(webContents.getURL()).toBe(`${origin}/site/allowed`))
  expect(requests.has('/outside')).toBe(false)
  expect(requests.has('/site/editor')).toBe(false)
  expect(BrowserWindow.getAllWindows()).toHaveLength(3)
})

test.each([
  ['', true],
  ['about:blank', true],
  ['https://captcha.qq.com/verify', true],
  ['https://captcha.qq.com:8443/verify', false],
  ['https://elsewhere.example/', false],
])('any outside window may open "%s": %s', (address, openable) => {
  expect(externalWindowOpenable(address, () => false)).toBe(openable)
})
