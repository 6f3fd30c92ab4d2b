import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AuthRequest, PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { currentOperation, runOperation } from '../../core/operation-context.ts'
import { plainEncryption, temporaryFolder } from '../../core/testing.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { CredentialVault } from '../vault/credential-vault.ts'
import {
  PlatformAuthManager,
  type AccountMetadata,
  type AuthScope,
} from './platform-auth-manager.ts'
import type { AuthWindowInspection, AuthWindowOptions } from './platform-auth-window.ts'

const MINUTE_MS = 60_000
const IDENTITY = 'a'.repeat(64)

const cookie = (name: string, domain: string): BrowserCookie => ({
  name,
  value: 'geheim',
  domain,
  path: '/',
})
/** What a window shows once the user has signed in. */
const SIGNED_IN = {
  csdn: {
    url: 'https://mp.csdn.net/',
    cookies: [cookie('UserToken', '.csdn.net'), cookie('UserInfo', '.csdn.net')],
  },
  zhihu: {
    url: 'https://www.zhihu.com/creator',
    cookies: [cookie('z_c0', '.zhihu.com')],
    verification: { ready: false, identityHash: IDENTITY },
  },
} satisfies Partial<Record<PlatformKey, AuthWindowInspection>>

let root: string
beforeEach(() => {
  root = temporaryFolder()
})
let vault: CredentialVault
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'Date'] })
  vault = new CredentialVault({ root, encryption: plainEncryption })
})
afterEach(() => {
  vi.useRealTimers()
})

/** A manager whose windows show what the test says. */
function binding({ pollMs = 0 } = {}) {
  const windows: {
    options: AuthWindowOptions
    shows: AuthWindowInspection
    whileRead?: () => void
    state: 'open' | 'closed' | 'wiped'
  }[] = []
  const opening = vi.fn<() => Promise<void>>(async () => {})
  const readLegacyIdentity = vi.fn<() => Promise<string | undefined>>(async () => undefined)
  const diagnostics: unknown[] = []
  const manager = new PlatformAuthManager({
    vault,
    pollMs,
    readLegacyIdentity,
    onDiagnostic: (event) => diagnostics.push({ ...event, under: currentOperation()?.action }),
    async createPopup(options) {
      const window: (typeof windows)[number] = {
        options,
        shows: { url: 'https://login.example/', cookies: [] },
        state: 'open',
      }
      windows.push(window)
      await opening()
      return {
        diagnostic: () => ({ pageKind: 'login' }),
        async inspect() {
          const { shows } = window
          window.whileRead?.()
          return shows
        },
        profileName: async () => '净水小课堂',
        close: () => (window.state = 'closed'),
        dispose: async () => void (window.state = 'wiped'),
      }
    },
  })
  return { manager, windows, opening, readLegacyIdentity, diagnostics }
}

function login(ownerId = 'owner') {
  const ending = new AbortController()
  const scope: AuthScope = { id: crypto.randomUUID(), ownerId, signal: ending.signal }
  return { scope, end: () => ending.abort(new UserFacingError('SESSION_CHANGED', '已变化')) }
}

const request = (platformKey: PlatformKey, more: Partial<AuthRequest> = {}): AuthRequest => ({
  platformKey,
  requestId: 'request-1',
  freshProfile: true,
  ...more,
})

const rowOf = ({ platformKey, accountId, accountName }: AccountMetadata): PlatformAccountRow => ({
  id: 'row-1',
  accountId,
  platformKey: platformKey as PlatformKey,
  accountName,
  authType: 'cookie',
  status: 'active',
  bound: true,
  boundAt: '',
  updatedAt: '',
  lastPublished: '',
  publishQuotaUsed: 0,
  publishQuotaTotal: 10,
})
const confirm = async (metadata: AccountMetadata) => rowOf(metadata)
const refuse = (code: string, message: string) => async (): Promise<never> => {
  throw new UserFacingError(code, message)
}
const coded = (code: string, message: string) => expect.objectContaining({ code, message })

test('a login becomes a named account that the service knows and this computer can use', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId, status } = await manager.start(scope, request('zhihu'))
  expect(status).toBe('waiting')

  windows[0]!.shows = SIGNED_IN.zhihu
  const ready = await manager.status(scope, operationId)
  expect(ready).toMatchObject({ status: 'ready', profileName: '净水小课堂', windowClosed: true })
  expect(windows[0]!.state).toBe('wiped')
  windows[0]!.options.onLoadError?.({ errorCode: -2 }) // closing it may cut a load short

  const sent: AccountMetadata[] = []
  const done = await manager.complete(scope, operationId, ' 示例净水 ', async (metadata) => {
    sent.push(metadata)
    // Whatever happens next, the login must be safe already.
    expect(await vault.list('owner')).toMatchObject([{ pendingSync: true }])
    return rowOf(metadata)
  })
  const { accountId } = ready
  expect(sent).toEqual([
    { platformKey: 'zhihu', accountId, accountName: '示例净水', authType: 'cookie' },
  ])
  expect(done).toMatchObject({
    status: 'completed',
    credential: { accountName: '示例净水', pendingSync: false },
    account: { id: 'row-1' },
  })
  expect(JSON.stringify(done)).not.toContain('geheim')
  expect(await vault.read('owner', accountId)).toMatchObject({
    cookies: SIGNED_IN.zhihu.cookies,
    providerIdentity: IDENTITY,
  })
})

const renewed = SIGNED_IN.csdn.cookies.map((stored) => ({ ...stored, value: 'new' }))
test.each<[string, Partial<AuthWindowInspection>, string]>([
  ['nothing speaks for it', {}, 'waiting'],
  [
    'a visitor gets cookies too',
    { cookies: [...SIGNED_IN.csdn.cookies, cookie('uuid', '.csdn.net')] },
    'waiting',
  ],
  ['the platform knows it', { verification: { ready: true } }, 'ready'],
  ['the user has signed in again', { cookies: renewed }, 'ready'],
])('a stored login is shown again and %s', async (_what, changes, status) => {
  const { manager, windows } = binding()
  const { scope } = login()
  const account = { accountId: 'account-1', platformKey: 'csdn', accountName: '示例净水' }
  const { cookies } = SIGNED_IN.csdn
  await vault.save('owner', { ...account, cookies, verifiedAt: new Date().toISOString() })
  await manager.start(
    scope,
    request('csdn', { accountId: 'account-1', rowId: 'row-1', freshProfile: false }),
  )
  windows[0]!.shows = { ...SIGNED_IN.csdn, ...changes }
  expect(await manager.current(scope)).toMatchObject({ status })
})

test('closing the window ends a login only when nobody had signed in yet', async () => {
  const { manager, windows } = binding()
  const close = (index: number) => windows[index]!.options.onClosed?.()
  const { scope } = login()
  await manager.start(scope, request('csdn'))
  windows[0]!.shows = SIGNED_IN.csdn
  close(0)
  expect(await manager.current(scope)).toMatchObject({ status: 'ready' })

  const other = login().scope
  await manager.start(other, request('zhihu'))
  close(1)
  expect(await manager.current(other)).toMatchObject({
    status: 'cancelled',
    message: '授权窗口已关闭，登录尚未完成，请重新授权',
  })
  expect(windows[1]!.state).toBe('wiped')
})

test('a login that arrives while its window closes is not lost', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId } = await manager.start(scope, request('csdn'))
  // The cookies are read a moment before the user signs in and closes the window.
  windows[0]!.whileRead = () => {
    windows[0]!.shows = SIGNED_IN.csdn
    windows[0]!.options.onClosed?.()
  }
  expect(await manager.status(scope, operationId)).toMatchObject({ status: 'waiting' })
  expect(await manager.status(scope, operationId)).toMatchObject({ status: 'ready' })
})

test('a login that makes no progress is reported once, under the call that began it', async () => {
  const { manager, diagnostics } = binding()
  const operation = { windowId: 1, role: 'platform-auth', action: 'start' }
  await runOperation(operation, () => manager.start(login().scope, request('csdn')))
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS)
  expect(diagnostics).toEqual([
    {
      code: 'AUTH_STALLED',
      stage: 'authorization',
      details: expect.objectContaining({
        platformKey: 'csdn',
        observation: true,
        pageKind: 'login',
        thresholdMs: 90_000,
      }),
      under: 'start',
    },
  ])
})

test('a login waits until it is clear whose it is', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId } = await manager.start(scope, request('zhihu'))
  windows[0]!.shows = { ...SIGNED_IN.zhihu, verification: undefined }
  expect(await manager.status(scope, operationId)).toMatchObject({
    status: 'waiting',
    message: expect.stringContaining('尚无法核对媒体账号身份'),
  })
  await expect(manager.complete(scope, operationId, '示例净水', confirm)).rejects.toMatchObject({
    code: 'LOGIN_REQUIRED',
  })
  expect(await vault.list('owner')).toEqual([])
})

test('a platform is authorised once at a time, and a repeated request is the same one', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId } = await manager.start(scope, request('csdn'))
  expect(await manager.start(scope, request('csdn'))).toMatchObject({ operationId })
  await expect(manager.start(scope, request('zhihu'))).rejects.toEqual(
    coded('AUTH_REQUEST_CHANGED', '同一授权请求不能更换账号或平台'),
  )
  await expect(manager.start(scope, request('csdn', { requestId: 'next' }))).rejects.toEqual(
    coded('AUTH_IN_PROGRESS', '请先完成或取消当前授权'),
  )
  const second = login().scope
  await expect(manager.start(second, request('csdn'))).rejects.toEqual(
    coded('AUTH_IN_PROGRESS', '该平台正在另一个窗口授权，请先完成或取消'),
  )
  await manager.start(second, request('zhihu'))
  await manager.start(login('owner-2').scope, request('csdn'))

  await manager.cancel(scope, operationId)
  await manager.start(scope, request('csdn', { requestId: 'next' }))
  expect(windows[0]!.state).toBe('wiped')
})

test('a lost answer keeps the login, and the next attempt sends the same again', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId } = await manager.start(scope, request('csdn'))
  windows[0]!.shows = SIGNED_IN.csdn
  const failed = await manager.complete(scope, operationId, 'A', refuse('CLOUD_UNAVAILABLE', ''))
  expect(failed).toMatchObject({ status: 'sync_failed', credential: { pendingSync: true } })
  expect(await manager.cancel(scope, operationId)).toEqual(failed)
  await expect(manager.complete(scope, operationId, 'B', confirm)).rejects.toMatchObject({
    code: 'AUTH_REQUEST_CHANGED',
  })
  await expect(
    manager.complete(scope, operationId, 'A', refuse('SESSION_EXPIRED', '登录已失效')),
  ).rejects.toMatchObject({ code: 'SESSION_EXPIRED' })

  await manager.recoverAccount(scope, failed.accountId, confirm)
  expect(await manager.status(scope, operationId)).toMatchObject({ status: 'completed' })
  expect(await vault.list('owner')).toMatchObject([{ pendingSync: false }])
})

test.each(['complete', 'recoverAccount'] as const)(
  'an account that the service refuses for good leaves this computer (%s)',
  async (how) => {
    const { manager, windows } = binding()
    const { scope } = login()
    const { operationId, accountId } = await manager.start(scope, request('csdn'))
    windows[0]!.shows = SIGNED_IN.csdn
    const full = refuse('PLATFORM_ACCOUNT_LIMIT_REACHED', '已达上限')
    if (how === 'recoverAccount') {
      await manager.complete(scope, operationId, 'A', refuse('CLOUD_UNAVAILABLE', ''))
      await manager.recoverAccount(scope, accountId, full).catch(() => {})
    } else {
      await manager.complete(scope, operationId, 'A', full)
    }
    const { credential, ...ended } = await manager.status(scope, operationId)
    expect(ended).toMatchObject({ status: 'error', message: '已达上限' })
    expect(credential).toBeUndefined()
    expect(await vault.list('owner')).toEqual([])
  },
)

test('polling finds the login, and one that nobody names is forgotten in time', async () => {
  const { manager, windows } = binding({ pollMs: 1500 })
  const { scope } = login()
  const { operationId, expiresAt } = await manager.start(scope, request('xiaohongshu'))
  expect(Date.parse(expiresAt) - Date.now()).toBe(60 * MINUTE_MS)
  await manager.cancel(scope, operationId)

  const { operationId: next } = await manager.start(scope, request('csdn', { requestId: 'next' }))
  windows[1]!.shows = SIGNED_IN.csdn
  await vi.advanceTimersByTimeAsync(1500)
  expect(windows[1]!.state).toBe('wiped')
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS)
  await expect(manager.complete(scope, next, 'A', confirm)).rejects.toEqual(
    coded('LOGIN_REQUIRED', '授权已超时，请重新打开登录窗口'),
  )
})

test('a page that fails while its window still opens ends the attempt and the window', async () => {
  const { manager, windows, opening, diagnostics } = binding()
  opening.mockImplementation(async () => {
    windows[0]!.options.onLoadError?.({
      code: 'AUTH_NAVIGATION_BLOCKED',
      target: { scheme: 'https:', hostname: 'elsewhere.example', port: '' },
    })
  })
  const { scope } = login()
  const operation = { windowId: 1, role: 'platform-auth', action: 'start' }
  const failed = await runOperation(operation, () => manager.start(scope, request('csdn')))
  expect(failed).toMatchObject({
    status: 'error',
    message:
      '授权页面跳转被阻止（AUTH_NAVIGATION_BLOCKED / https://elsewhere.example），请反馈此诊断信息',
  })
  expect(windows[0]!.state).toBe('wiped')
  expect(diagnostics).toEqual([
    {
      code: 'AUTH_NAVIGATION_BLOCKED',
      stage: 'authorization',
      details: { platformKey: 'csdn', blockedOrigin: 'https://elsewhere.example' },
      under: 'start',
    },
  ])
})

test('a window that cannot open says why, without any address', async () => {
  const { manager, opening } = binding()
  opening.mockRejectedValue(
    Object.assign(new Error('https://secret.example'), { code: 'ERR_FAILED', errno: -2 }),
  )
  expect(await manager.start(login().scope, request('csdn'))).toMatchObject({
    status: 'error',
    message: '打开授权窗口失败（AUTH_WINDOW_START_FAILED / ERR_FAILED / -2），请重试',
  })
})

test('the end of the console login ends the attempt, at whatever point it is', async () => {
  const { manager, windows, opening } = binding()
  const { scope, end } = login()
  opening.mockImplementation(async () => manager.cancelPendingForOwner('owner'))
  expect(await manager.start(scope, request('csdn'))).toMatchObject({ status: 'cancelled' })
  expect(windows[0]!.state).toBe('wiped')

  opening.mockReset()
  const { operationId, accountId } = await manager.start(scope, request('csdn', { requestId: '2' }))
  windows[1]!.shows = SIGNED_IN.csdn
  const save = vi.spyOn(vault, 'save').mockImplementationOnce(async (...input) => {
    end()
    manager.revoke(scope.id)
    save.mockRestore()
    return vault.save(...input)
  })
  const sync = vi.fn<typeof confirm>()
  expect(await manager.complete(scope, operationId, 'A', sync)).toMatchObject({
    status: 'sync_failed',
    message: '本机凭证已保存，请重新登录后同步账号',
  })
  expect(sync).not.toHaveBeenCalled()
  await expect(manager.current(scope)).rejects.toMatchObject({ code: 'SESSION_CHANGED' })
  await expect(manager.recoverAccount(login().scope, accountId, confirm)).resolves.toMatchObject({
    accountId,
  })
})

test('a check of all logins does not stop one that is just being stored', async () => {
  const { manager, windows } = binding()
  const { scope } = login()
  const { operationId } = await manager.start(scope, request('csdn'))
  windows[0]!.shows = SIGNED_IN.csdn
  const save = vi.spyOn(vault, 'save').mockImplementationOnce(async (...input) => {
    manager.cancelPendingForOwner('owner')
    save.mockRestore()
    return vault.save(...input)
  })
  expect(await manager.complete(scope, operationId, 'A', confirm)).toMatchObject({
    status: 'completed',
  })
})

test('a login from before identities were kept is replaced only by the same account', async () => {
  const { manager, windows, readLegacyIdentity } = binding()
  const { scope } = login()
  const verifiedAt = new Date().toISOString()
  const { cookies } = SIGNED_IN.zhihu
  const account = { accountId: 'account-1', platformKey: 'zhihu', accountName: 'A' }
  await vault.save('owner', { ...account, cookies, verifiedAt })
  const again = request('zhihu', { accountId: 'account-1', rowId: 'row-1', freshProfile: false })

  await expect(manager.start(scope, again)).rejects.toMatchObject({
    code: 'PLATFORM_ACCOUNT_IDENTITY_CHANGED',
  })
  expect(windows).toEqual([])

  readLegacyIdentity.mockResolvedValue(IDENTITY)
  const { operationId } = await manager.start(scope, again)
  expect(windows[0]!.options.seedCookies).toEqual(cookies)
  windows[0]!.shows = SIGNED_IN.zhihu
  const done = await manager.complete(scope, operationId, 'A', confirm)
  expect(done).toMatchObject({ status: 'completed', accountId: 'account-1' })
})
