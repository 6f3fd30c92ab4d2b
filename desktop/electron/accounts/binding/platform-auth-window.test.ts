import { once } from 'node:events'
import { BrowserWindow, session } from 'electron'
import { afterEach, expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { startSites, type Site } from '../../../../sites/server.ts'
import { mediaAccountDigest } from '../vault/account-identity.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { outsideSessions } from '../outside-windows/outside-sessions.ts'
import { readLegacyPlatformAccountIdentity } from '../inquiry/legacy-account-identity.ts'
import type { AssistanceDecision, LoginAssistanceTools } from './login-assistance.ts'
import {
  createPlatformAuthWindow,
  type AuthWindowOptions,
  type AuthWindowServices,
} from './platform-auth-window.ts'
import { htmlReply, prepareWindows, UNUSED_ASSISTANCE } from '../window-testing.ts'

/** The addresses that were asked for, with the cookies that came along. */
const requests = new Map<string, string>()
/** The site answers only after this. */
let ready: Promise<void> | undefined
afterEach(() => requests.clear())

const SITE: Site = {
  hosts: ['mp.csdn.net', 'passport.csdn.net', 'mp.sohu.com', 'www.zhihu.com'],
  async fetch({ url, headers }) {
    await ready
    requests.set(url, headers.get('cookie') ?? '')
    if (url.endsWith('/busy')) return new Response('稍后再试', { status: 503 })
    return url === 'https://www.zhihu.com/api/v4/me'
      ? Response.json({ id: 'a'.repeat(32) })
      : htmlReply('<title>平台</title><button style="position:fixed;inset:0">关闭</button>')
  },
}
prepareWindows(() => startSites([SITE]))

async function open(
  platformKey: PlatformKey,
  options: Partial<AuthWindowOptions> = {},
  services: Partial<AuthWindowServices> = {},
) {
  const onLoadError = vi.fn<NonNullable<AuthWindowOptions['onLoadError']>>()
  const handle = await createPlatformAuthWindow(
    {
      createInspector: () => undefined,
      readProfileName: async () => undefined,
      observePage: () => ({ snapshot: () => ({}) }),
      assistance: UNUSED_ASSISTANCE,
      ...services,
    },
    { platformKey, onLoadError, ...options },
    { show: false },
  )
  const [window] = BrowserWindow.getAllWindows()
  const { webContents } = window!
  const shown = (address: string) =>
    vi.waitFor(() => {
      expect(webContents.getURL()).toBe(address)
      expect(webContents.isLoadingMainFrame()).toBe(false)
    })
  return { handle, window: window!, page: webContents, onLoadError, shown }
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
  const { handle, window, page, onLoadError, shown } = await open('csdn')
  const { cookies } = page.session
  await page.loadURL('https://mp.csdn.net/home') // cuts the first load short
  await shown('https://mp.csdn.net/home')
  await page.executeJavaScript(`document.cookie = 'UserToken=geheim'; document.title = '平台首页'`)
  expect(window.getTitle()).toBe('csdn 账号授权')
  window.close()
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true))
  window.emit('page-title-updated', { preventDefault() {} }) // one that was under way
  expect(await handle.inspect()).toMatchObject({
    url: 'https://mp.csdn.net/home',
    cookies: [{ name: 'UserToken' }],
  })
  await handle.dispose()
  expect(await cookies.get({})).toEqual([])
  expect(onLoadError).not.toHaveBeenCalled()
})

test('cookies at an address where nothing has arrived yet are no login', async () => {
  let answer = () => {}
  ready = new Promise((resolve) => (answer = resolve))
  const seedCookies = [cookie('UserToken', { domain: '.csdn.net' })]
  const { handle, shown } = await open('csdn', { seedCookies })
  expect(await handle.inspect()).toMatchObject({ url: '', cookies: [{ name: 'UserToken' }] })
  answer()
  await shown('https://mp.csdn.net/')
  expect(await handle.inspect()).toMatchObject({ url: 'https://mp.csdn.net/' })
})

test('a login that comes while the platform is asked is there with its answer', async () => {
  const verification = { ready: true, reason: 'dayu_creator_verified' }
  const createInspector: AuthWindowServices['createInspector'] = ({ cookies }) => ({
    async inspect() {
      await cookies.set({ url: 'https://mp.dayu.com/', name: 'login', value: 'geheim' })
      return verification
    },
    dispose() {},
  })
  const { handle } = await open('dayu', {}, { createInspector })
  expect(await handle.inspect()).toMatchObject({ cookies: [{ name: 'login' }], verification })
})

test.each([
  ['another account signs in', ['A', 'B', 'B'], 'B'],
  ['each answer renews a cookie', ['A1', 'A2', 'A3', 'A4', 'A5'], 'A'],
  ['the accounts never stop changing', ['A', 'B', 'C', 'D', 'E'], undefined],
])('cookies and identity are of one account when %s meanwhile', async (_what, logins, account) => {
  const createInspector: AuthWindowServices['createInspector'] = ({ cookies }) => ({
    async inspect([asked]) {
      const value = logins[logins.indexOf(asked!.value) + 1]
      await cookies.set({
        url: 'https://www.zhihu.com/',
        domain: '.zhihu.com',
        name: 'z_c0',
        value,
      })
      return { ready: false, identityHash: asked!.value[0] }
    },
    dispose() {},
  })
  const seedCookies = [cookie('z_c0', { domain: '.zhihu.com', value: logins[0] })]
  const { handle } = await open('zhihu', { seedCookies }, { createInspector })
  const { cookies, verification } = await handle.inspect()
  expect(verification?.identityHash).toBe(account)
  expect(cookies[0]!.value).toContain(account ?? '')
})

test('an error page is known as one for as long as it stands', async () => {
  const { handle, page, shown } = await open('csdn')
  await shown('https://mp.csdn.net/')
  await page.loadURL('https://mp.csdn.net/busy')
  expect(await handle.inspect()).toMatchObject({ errorPage: true })
  await page.loadURL('https://mp.csdn.net/')
  expect(await handle.inspect()).not.toHaveProperty('errorPage')
})

test('a hidden check is held by no message box and shows no popup', async () => {
  const { page, shown } = await open('csdn')
  await shown('https://mp.csdn.net/')
  const created = once(page, 'did-create-window')
  await page.executeJavaScript(
    `alert('请登录'); void window.open('https://passport.csdn.net/login')`,
  )
  const [popup] = (await created) as [BrowserWindow]
  expect(popup.isVisible()).toBe(false)
  expect(await popup.webContents.executeJavaScript(`confirm('继续？')`)).toBe(false)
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
    expect(onLoadError).toHaveBeenCalledWith({
      errorCode: -105,
      netError: 'ERR_NAME_NOT_RESOLVED',
    }),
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
    sessions: outsideSessions,
    userAgent: session.defaultSession.getUserAgent(),
  }
  const login = cookie('z_c0', { domain: '.zhihu.com' })
  const read = (platformKey: PlatformKey, cookies: BrowserCookie[]) =>
    readLegacyPlatformAccountIdentity(source, { accountId: 'account', platformKey, cookies })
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
