import { once } from 'node:events'
import { BrowserWindow, session, type DidCreateWindowDetails } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import { NUMBERS, OTHERS } from '../../../runtime/windows/window-features.ts'
import { startSites } from '../../../../sites/server.ts'
import { htmlReply, prepareWindows } from '../window-testing.ts'
import { configureExternalBrowserSession } from './external-browser.ts'
import { bindExternalBrowserPopups } from './external-popups.ts'

const SANDBOX = 'allow-scripts allow-popups allow-popups-to-escape-sandbox'
const PAGES: Record<string, string> = {
  'https://site.example/': '<iframe src="https://ads.example/"></iframe>',
  'https://site.example/careful': `<iframe src="https://ads.example/" sandbox="${SANDBOX}"></iframe>`,
  'https://ads.example/': '',
}
prepareWindows(() =>
  startSites([
    {
      hosts: ['site.example', 'ads.example'],
      fetch: async ({ url }) => htmlReply(PAGES[url] ?? ''),
    },
  ]),
)

let now = 0
beforeEach(() => {
  vi.spyOn(performance, 'now').mockImplementation(() => now)
})

/** A window of the site, and the way to open others from the advertisement in it. */
async function openSite(start = 'https://site.example/') {
  const browserSession = session.fromPartition(crypto.randomUUID())
  const userAgent = configureExternalBrowserSession(browserSession, 'Plain/1')
  const window = new BrowserWindow({ show: false, webPreferences: { session: browserSession } })
  const page = window.webContents
  const allow = (address: string) => address.startsWith('https://site.example/')
  bindExternalBrowserPopups(page, {
    parent: window,
    name: '平台',
    browserSession,
    userAgent,
    allow,
  })
  await page.loadURL(start)
  const [advertisement] = page.mainFrame.frames
  const openPopup = (features: string, afterMs = 2000) => {
    now += afterMs
    return advertisement!.executeJavaScript(`void open('about:blank', '', '${features}')`)
  }
  return { window, page, openPopup }
}

/** Standard wishes that the runtime passes on, and whose windows know nothing of them. */
const MEANINGLESS = ['innerWidth', 'innerHeight', 'left', 'top']

test('whatever a frame says about it, its window is an ordinary one', async () => {
  const { page, openPopup } = await openSite()
  const built: object[] = []
  for (const answer of ['', 'yes', 'no']) {
    const wishes = [
      ...NUMBERS.map((name) => `${name}=7`),
      ...OTHERS.map((name) => `${name}=${answer}`),
    ]
    const created = once(page, 'did-create-window')
    await openPopup(answer && wishes.join())
    const [, { options }] = (await created) as [BrowserWindow, DidCreateWindowDetails]
    const used = Object.entries(options).filter(([name]) => !MEANINGLESS.includes(name))
    built.push(Object.fromEntries(used))
  }
  expect(built[1]).toEqual(built[0])
  expect(built[2]).toEqual(built[0])
})

test.each([
  ['https://site.example/', '平台 · ads.example'],
  ['https://site.example/careful', '平台 · 来源不明'],
])('a window from %s is titled with its host, and never as it wants', async (address, title) => {
  const { page, openPopup } = await openSite(address)
  const created = once(page, 'did-create-window')
  await openPopup('title=VYR')
  const [popup] = (await created) as [BrowserWindow]
  await popup.webContents.executeJavaScript(`document.title = 'VYR'`)
  await vi.waitFor(() => expect(popup.webContents.getTitle()).toBe('VYR'))
  expect(popup.getTitle()).toBe(title)
  await popup.loadURL('https://site.example/')
  expect(popup.getTitle()).toBe('平台 · site.example')
})

test('a page gets a window every two seconds, however many it closes', async () => {
  const { window, page, openPopup } = await openSite()
  const created = vi.fn()
  page.on('did-create-window', created)
  for (const afterMs of [2000, 100, 1899, 1]) {
    await openPopup('', afterMs)
    for (const popup of window.getChildWindows()) popup.destroy()
  }
  expect(created).toHaveBeenCalledTimes(2)
})

test('a page gets a few windows at a time, theirs included', async () => {
  const { window, openPopup } = await openSite()
  const openMany = async () => {
    for (let count = 0; count < 8; count += 1) await openPopup('')
  }
  await openMany()
  expect(window.getChildWindows()).toHaveLength(5)
  const [first] = window.getChildWindows()
  now += 2000
  await first!.webContents.executeJavaScript(`void open('about:blank')`)
  expect(window.getChildWindows()).toHaveLength(5)
  first!.destroy()
  await openMany()
  expect(window.getChildWindows()).toHaveLength(5)
})

test('a popup that nobody has asked for leaves the keyboard where it is', async () => {
  const { window, page } = await openSite()
  window.showInactive()
  const inUse = new BrowserWindow()
  const created = once(page, 'did-create-window')
  await page.executeJavaScript(`void open('https://site.example/', '', 'noopener')`)
  const [popup] = (await created) as [BrowserWindow]
  await expect.poll(() => popup.isVisible()).toBe(true)
  expect(inUse.isFocused()).toBe(true)
})
