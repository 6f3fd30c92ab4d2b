import { once } from 'node:events'
import { BrowserWindow, session, type Event } from 'electron'
import { describe, expect, test, vi } from 'vitest'
import { startSites } from '../../../../sites/server.ts'
import { createPlatformAuthWindow } from '../binding/platform-auth-window.ts'
import { createPlatformPublishPageWindow } from '../manual-pages/platform-page-window.ts'
import { htmlReply, prepareWindows, UNUSED_ASSISTANCE } from '../window-testing.ts'

const HOME = 'https://mp.csdn.net/'
const requested: string[] = []

function answer({ url }: Request): Response {
  requested.push(url)
  if (url === `${HOME}away`) return Response.redirect('https://elsewhere.example/', 302)
  if (url !== `${HOME}program`) return htmlReply('<title>平台</title>')
  return new Response('MZ', { headers: { 'content-disposition': 'attachment; filename=a.exe' } })
}

prepareWindows(() =>
  startSites([{ hosts: ['mp.csdn.net', 'editor.csdn.net', 'elsewhere.example'], fetch: answer }]),
)

const WINDOWS = {
  'a login window': (accountId: string) =>
    createPlatformAuthWindow(
      {
        createInspector: () => undefined,
        readProfileName: async () => undefined,
        assistance: UNUSED_ASSISTANCE,
        observePage: () => ({ snapshot: () => ({}) }),
      },
      { platformKey: 'csdn', accountId },
      { show: false },
    ),
  'a manual page': (accountId: string) =>
    createPlatformPublishPageWindow(
      {
        accountId,
        platformKey: 'csdn',
        accountName: '示例净水',
        cookies: [],
        signal: new AbortController().signal,
      },
      { show: false },
    ),
}

describe.each(Object.entries(WINDOWS))('%s', (_kind, create) => {
  async function open() {
    const own = session.fromPartition(`vyr-test-${crypto.randomUUID()}`)
    vi.spyOn(session, 'fromPartition').mockReturnValueOnce(own)
    const setPermissionHandler = vi.spyOn(own, 'setPermissionRequestHandler')
    await create(crypto.randomUUID())
    const page = BrowserWindow.getAllWindows()[0]!.webContents
    await page.loadURL(`${HOME}home`)
    return { page, own, setPermissionHandler }
  }

  test('follows no redirect out of its platform', async () => {
    const { page } = await open()
    await expect(page.loadURL(`${HOME}away`)).rejects.toThrow()
    expect(requested).toContain(`${HOME}away`)
    expect(requested.join()).not.toContain('elsewhere')
  })

  test('saves no download', async () => {
    const { page, own } = await open()
    const offered = once(own, 'will-download')
    await page.executeJavaScript(`void (location.href = '/program')`, true)
    const [event] = (await offered) as [Event]
    expect(event.defaultPrevented).toBe(true)
  })

  // A browser without a display refuses permissions by itself and has one sandbox for all its pages, so
  // these two look at what the runtime is told.
  test('grants no permission', async () => {
    const { page, setPermissionHandler } = await open()
    const [decide] = setPermissionHandler.mock.lastCall!
    const details = { isMainFrame: true, requestingUrl: HOME }
    expect(await new Promise((resolve) => decide!(page, 'media', resolve, details))).toBe(false)
  })

  test('keeps its popups as far from the host as itself', async () => {
    const { page, own } = await open()
    const created = once(page, 'did-create-window')
    await page.executeJavaScript(`void open('/popup')`, true)
    const [popup, { options }] = (await created) as [BrowserWindow, Electron.DidCreateWindowDetails]
    expect(popup.webContents.session).toBe(own)
    expect(options.webPreferences).toMatchObject({
      sandbox: true,
      webSecurity: true,
      contextIsolation: true,
      nodeIntegration: false,
      webviewTag: false,
    })
  })
})
