import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, BrowserWindow, session } from 'electron'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { findTestBrowser } from '../../../tools/browsers.mjs'
import { mediaAccountDigest } from './account-identity.ts'
import type { BrowserCookie } from './browser-cookie.ts'
import { readLegacyPlatformAccountIdentity } from './legacy-account-identity.ts'
import type { AssistanceDecision, LoginAssistanceTools } from './login-assistance.ts'
import {
  createPlatformAuthWindow,
  type AuthWindowOptions,
  type AuthWindowServices,
} from './platform-auth-window.ts'

/** Names no real site; the browser is told to accept it. */
const key = `
-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgW8bDzjqXAhyskYaH
OIGzs341Jjgi8Wq4vEloxjPLDt+hRANCAAQr1XDmb5v69x3X24/ySIxXssLqxCWR
wTbSGThtgAzg9eM8I1APxN9LFdDuYp0eM9bnqTZx848HhHx5nMlvUSWJ
-----END PRIVATE KEY-----`
const cert = `
-----BEGIN CERTIFICATE-----
MIIBgjCCASegAwIBAgIUV+2WZwj0R5DaAOyFi8y09AjvshMwCgYIKoZIzj0EAwIw
FTETMBEGA1UEAwwKdGVzdCBzaXRlczAgFw0yNjEyMjYwNjA3NDFaGA8yMTI2MTIw
MjA2MDc0MVowFTETMBEGA1UEAwwKdGVzdCBzaXRlczBZMBMGByqGSM49AgEGCCqG
SM49AwEHA0IABCvVcOZvm/r3Hdfbj/JIjFeywurEJZHBNtIZOG2ADOD14zwjUA/E
30sV0O5inR4z1uepNnHzjweEfHmcyW9RJYmjUzBRMB0GA1UdDgQWBBQt6bqZS3cX
pXMSZbZSidRjejZr4jAfBgNVHSMEGDAWgBQt6bqZS3cXpXMSZbZSidRjejZr4jAP
BgNVHRMBAf8EBTADAQH/MAoGCCqGSM49BAMCA0kAMEYCIQD4+Ghu970f2Cvr5PCd
ynm/cC2AH9eapGBBwOgHfsNGegIhAONykJzcLrRzkH8axYnzwq/Dj0WOo1TWu3Yr
M0V6UbO8
-----END CERTIFICATE-----`

/** The addresses that were asked for, with the cookies that came along. */
const requests = new Map<string, string>()
const server = createServer({ key, cert }, (request, response) => {
  const address = `https://${request.headers.host}${request.url}`
  requests.set(address, request.headers.cookie ?? '')
  if (address === 'https://www.zhihu.com/api/v4/me') {
    response.setHeader('content-type', 'application/json')
    response.end(JSON.stringify({ id: 'a'.repeat(32) }))
  } else if (address === 'https://mp.toutiao.com/') {
    request.socket.destroy()
  } else {
    response.setHeader('content-type', 'text/html; charset=utf-8')
    response.end('<title>平台</title><button style="position:fixed;inset:0">关闭</button>')
  }
})
const profile = mkdtempSync(join(tmpdir(), 'vyr-login-window-'))

beforeAll(async () => {
  vi.stubEnv('VYR_CHROMIUM', findTestBrowser())
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  app.commandLine.appendSwitch('host-resolver-rules', `MAP *:443 127.0.0.1:${port}`)
  app.commandLine.appendSwitch('ignore-certificate-errors')
  app.setPath('userData', profile)
  app.on('window-all-closed', () => {}) // the application outlives each test's windows
  await app.whenReady()
})

afterEach(() => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy()
  requests.clear()
})

afterAll(async () => {
  // The browser ends; this process belongs to the test runner.
  const ended = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never)
  })
  app.exit()
  await ended
  server.closeAllConnections()
  server.close()
  rmSync(profile, { recursive: true })
})

async function open(
  platformKey: PlatformKey,
  options: Partial<AuthWindowOptions> = {},
  services: Partial<AuthWindowServices> = {},
) {
  const onLoadError = vi.fn<NonNullable<AuthWindowOptions['onLoadError']>>()
  const partition = `vyr-test-${crypto.randomUUID()}`
  const handle = await createPlatformAuthWindow(
    {
      createInspector: () => undefined,
      readProfileName: async () => undefined,
      observePage: () => ({ navigated() {}, completed() {}, snapshot: () => ({}) }),
      ...services,
    },
    { platformKey, partition, onLoadError, ...options },
    { show: false },
  )
  const [window] = BrowserWindow.getAllWindows()
  const { webContents } = window!
  const shown = (address: string) =>
    vi.waitFor(() => {
      expect(webContents.getURL()).toBe(address)
      expect(webContents.isLoadingMainFrame()).toBe(false)
    })
  return { handle, window: window!, page: webContents, partition, onLoadError, shown }
}

const cookie = (name: string, more: Partial<BrowserCookie>): BrowserCookie => ({
  name,
  value: 'geheim',
  domain: '.sohu.com',
  path: '/',
  secure: true,
  ...more,
})

test('a login can still be read after its window has closed, until it is wiped', async () => {
  const { handle, window, page, partition, onLoadError } = await open('csdn')
  await page.loadURL('https://mp.csdn.net/home') // cuts the first load short
  await page.executeJavaScript(`document.cookie = 'UserToken=geheim'; document.title = '平台首页'`)
  expect(window.getTitle()).toBe('csdn 账号授权')
  window.close()
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true))
  expect(await handle.inspect()).toMatchObject({
    url: 'https://mp.csdn.net/home',
    cookies: [{ name: 'UserToken' }],
  })
  await handle.dispose()
  expect(await session.fromPartition(partition).cookies.get({})).toEqual([])
  expect(onLoadError).not.toHaveBeenCalled()
})

test('nobody leaves the platform, and the first attempt is reported without its path', async () => {
  const { page, onLoadError, shown } = await open('csdn')
  await shown('https://mp.csdn.net/')
  for (const path of ['?login=geheim', 'again']) {
    await page.executeJavaScript(`void (location.href = 'https://elsewhere.example/${path}')`)
  }
  await vi.waitFor(() => expect(onLoadError).toHaveBeenCalled())
  await page.executeJavaScript(`void (location.href = 'https://passport.csdn.net/login')`)
  await shown('https://passport.csdn.net/login')
  expect(onLoadError.mock.calls).toEqual([
    [
      {
        code: 'AUTH_NAVIGATION_BLOCKED',
        target: { scheme: 'https:', hostname: 'elsewhere.example', port: '' },
      },
    ],
  ])
  expect([...requests.keys()].join()).not.toContain('elsewhere')
})

test('a page that cannot load is reported by number and name', async () => {
  const { onLoadError } = await open('toutiao')
  await vi.waitFor(() =>
    expect(onLoadError).toHaveBeenCalledWith({ errorCode: -324, netError: 'ERR_EMPTY_RESPONSE' }),
  )
})

test('a stored login begins at the creator home, with the cookies that still live', async () => {
  const seedCookies = [
    cookie('ppinf', {}),
    cookie('own', { domain: 'mp.sohu.com', hostOnly: true }),
    cookie('old', { expirationDate: 1 }),
  ]
  const { handle, shown } = await open('sohu', { seedCookies })
  await shown('https://mp.sohu.com/home?from=gate')
  const { cookies } = await handle.inspect()
  expect(new Map(cookies.map(({ name, hostOnly }) => [name, hostOnly]))).toEqual(
    new Map([
      ['own', true],
      ['ppinf', false],
    ]),
  )
})

test('a Sohu login without a chosen account is led to where one is chosen, once', async () => {
  const inspect = async () => ({ ready: false, reason: 'sohu_select_creator' })
  const createInspector = () => ({ inspect, dispose() {} })
  const { handle, window, shown } = await open('sohu', {}, { createInspector })
  await shown('https://mp.sohu.com/')
  await handle.inspect()
  await shown('https://mp.sohu.com/home?from=gate')
  await window.loadURL('https://mp.sohu.com/')
  await shown('https://mp.sohu.com/')
  const load = vi.spyOn(window, 'loadURL')
  await handle.inspect()
  expect(load).not.toHaveBeenCalled()
})

test('an old login proves whose it is while the platform still accepts it', async () => {
  const source = {
    sessionFactory: (partition: string) => session.fromPartition(partition),
    userAgent: session.defaultSession.getUserAgent(),
  }
  const login = cookie('z_c0', { domain: '.zhihu.com' })
  const read = (platformKey: PlatformKey, cookies: BrowserCookie[]) =>
    readLegacyPlatformAccountIdentity(source, { platformKey, cookies })
  expect(await read('zhihu', [login])).toBe(mediaAccountDigest('zhihu', 'a'.repeat(32)))
  expect(requests.get('https://www.zhihu.com/api/v4/me')).toBe('z_c0=geheim')
  requests.clear()
  expect(await read('zhihu', [{ ...login, expirationDate: 1 }])).toBeUndefined()
  expect(
    await read('bilibili', [cookie('DedeUserID', { domain: '.bilibili.com' })]),
  ).toBeUndefined()
  expect(requests.size).toBe(0)
})

const dismiss = { verdict: 'act', nodeId: 1 }
const uncertain = { verdict: 'uncertain' }
test.each<[what: string, asked: string[], decisions: AssistanceDecision[], result: object]>([
  [
    'a dialog is clicked away',
    ['dismiss-modal'],
    [dismiss],
    { kind: 'acted', verdict: 'dismissed-modal' },
  ],
  [
    'a control outside the page is left alone, and the login judged',
    ['dismiss-modal', 'probe-login-state'],
    [
      { ...dismiss, nodeId: 2 },
      { verdict: 'classify', probeState: 'logged-in' },
    ],
    { kind: 'reverify-ready', verdict: 'logged-in' },
  ],
  [
    'a picture is sent only in doubt',
    ['dismiss-modal', 'dismiss-modal with picture'],
    [uncertain, { verdict: 'hard-wall', hardWallKind: 'account-banned', userMessage: '已封禁' }],
    { kind: 'advisory-wall', verdict: 'account-banned', userMessage: '已封禁' },
  ],
])('with the assistance of the service, %s', async (_what, asked, decisions, result) => {
  const stages: string[] = []
  const seen = new Set<unknown>()
  const assistance: LoginAssistanceTools = {
    domSkeleton: `() => document.querySelector('button').textContent`,
    hitPoint: `(id) => ({ ready: true, hitTest: true,
      target: { x: id === 1 ? 10 : 9000, y: 10, width: 20, height: 20 } })`,
    createSession: () => ({
      canAttempt: () => true,
      async consult({ stage, evaluateSkeleton, includeScreenshot }) {
        stages.push(includeScreenshot ? `${stage} with picture` : stage)
        seen.add(await evaluateSkeleton({ maxNodes: 140 }))
        return {
          decision: decisions.shift()!,
          reportImmediateVerifiedSuccess() {},
          reportUnconfirmedFailure() {},
        }
      },
    }),
  }
  const options = { aiAssistTaskId: 'task-1', aiAssistRequest: async () => ({}) }
  const { handle, page, shown } = await open('csdn', options, { assistance })
  await shown('https://mp.csdn.net/')
  await page.executeJavaScript(
    `void document.querySelector('button').addEventListener('click', (e) => (window.clicked = e.isTrusted))`,
  )
  expect(await handle.assistLoginCheck?.()).toMatchObject(result)
  expect(stages).toEqual(asked)
  expect([...seen]).toEqual(['关闭'])
  expect(await page.executeJavaScript('window.clicked')).toBe(asked.length === 1 || undefined)
})
