import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { screen } from 'electron'
import { expect, test, vi } from 'vitest'
import { prepareWindows } from '../../accounts/window-testing.ts'
import { createMainWindow, type WindowLifecycle } from './main-window.ts'

/** A console whose first page is never complete, since one of its pictures doesn't come. */
const pages: Record<string, string> = {
  '/': `<img src="/uploads/logo"><script>location.assign('/login')</script>`,
  '/stopping': `<img src="/uploads/logo"><script>stop()</script>`,
  '/login': '<title>登录</title>',
}
const server = createServer(({ url = '' }, reply) => {
  if (url in pages) reply.setHeader('content-type', 'text/html; charset=utf-8').end(pages[url])
})
let origin: string
prepareWindows(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    switches: [],
    async close() {
      server.closeAllConnections()
      server.close()
    },
  }
})

async function start(path: string) {
  const detach = vi.fn()
  const lifecycle = { detach, preloadFailed() {} } as Partial<WindowLifecycle> as WindowLifecycle
  const allowedSenders = new Set<number>()
  const window = await createMainWindow({
    configuration: { displayName: 'VYR Desktop', apiBase: origin, devUrl: `${origin}${path}` },
    packaged: false,
    moduleFolder: '/nowhere',
    allowedSenders,
    lifecycle,
    show: false,
  })
  return { window, allowedSenders, detach }
}

test('a first page that is stopped after it has come does not end the start', async () => {
  const { window } = await start('/stopping')
  expect(window.webContents.getURL()).toBe(`${origin}/stopping`)
})

test('an expired login, which sends the first page to the sign-in, does not end the start', async () => {
  const { window, allowedSenders, detach } = await start('/')
  await vi.waitFor(() => expect(window.getTitle()).toBe('登录'))
  expect([...allowedSenders]).toEqual([window.webContents.id])
  expect(detach).toHaveBeenCalledExactlyOnceWith(window.webContents.id)
})

test('until the console has painted, the window is as dark as it will be', async () => {
  const { window } = await start('/stopping')
  const picture = await window.webContents.capturePage({ x: 400, y: 300, width: 1, height: 1 })
  const [blue, green, red] = picture.toBitmap()
  expect([red, green, blue]).toEqual([0x11, 0x16, 0x18])
})

test('a window comes back when its screen has gone', async () => {
  const { window } = await start('/stopping')
  window.setBounds({ x: 2400, y: 300, width: 1200, height: 800 })
  const left = { ...screen.getPrimaryDisplay(), workArea: { x: 0, y: 0, width: 1366, height: 728 } }
  vi.spyOn(screen, 'getDisplayMatching').mockReturnValue(left)
  screen.emit('display-removed')
  const { x, y, width, height } = window.getBounds()
  expect([x >= 0, y >= 0, x + width <= 1366, y + height <= 728]).toEqual([true, true, true, true])
})
