import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { IpcMainInvokeEvent } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import type { BridgeReply } from '#bridge/channel.ts'
import {
  platformAuthFacet,
  type PlatformAccountRow,
  type QualificationCode,
} from '#bridge/platform-auth-channel.ts'
import type { PlatformKey } from '#bridge/platforms.ts'
import { createDemoService } from '../../../service/app.ts'
import type { Fault } from '../../../service/faults.ts'
import { DEMO_IDS, seedAccounts } from '../../../service/seed/accounts.ts'
import { signIn } from '../../../service/testing.ts'
import { sha256 } from '../core/digest.ts'
import type { HttpFetch } from '../core/http.ts'
import { plainEncryption, temporaryFolder } from '../core/testing.ts'
import type { AccountCallOptions, ManualPages } from './account-call.ts'
import type { RunQualificationProbe } from './checks/account-qualification.ts'
import { CredentialVault } from './vault/credential-vault.ts'
import { registerPlatformAuthBridge } from './platform-auth-bridge.ts'
import { PlatformAuthManager } from './binding/platform-auth-manager.ts'

let root: string
beforeEach(() => {
  root = temporaryFolder()
})

/** Pages on which somebody has signed in already, for platforms whose cookies tell it. */
const SIGNED_IN: Partial<Record<PlatformKey, { url: string; names: string[]; domain: string }>> = {
  csdn: { url: 'https://mp.csdn.net/', names: ['UserToken', 'UserInfo'], domain: '.csdn.net' },
  bilibili: {
    url: 'https://member.bilibili.com/',
    names: ['SESSDATA', 'DedeUserID'],
    domain: '.bilibili.com',
  },
  ctrip: { url: 'https://we.ctrip.com/home/', names: ['cticket'], domain: '.ctrip.com' },
}

/** The console, the channel and the service, with platforms on which everybody is signed in. */
async function accounts() {
  const received: string[] = []
  const service = createDemoService({
    seed: seedAccounts,
    onRequest: (request) => void request.text().then((body) => received.push(request.url + body)),
  })
  const vault = new CredentialVault({ root, encryption: plainEncryption })
  const manager = new PlatformAuthManager({
    vault,
    readLegacyIdentity: async () => undefined,
    onDiagnostic() {},
    async createPopup({ platformKey }) {
      const { url, names, domain } = SIGNED_IN[platformKey]!
      const cookies = names.map((name) => ({
        name,
        value: name === 'DedeUserID' ? '7' : 'geheim',
        domain,
        path: '/',
      }))
      return {
        diagnostic: () => ({}),
        inspect: async () => ({ url, cookies, verification: { ready: true } }),
        profileName: async () => undefined,
        close() {},
        async dispose() {},
      }
    },
  })
  const pages = {
    open: vi.fn<ManualPages['open']>(),
    closeAccount: vi.fn<(ownerId: string, accountId: string) => void>(),
    revoke: vi.fn<(scopeId: string) => void>(),
  }
  const endPublishing = vi.fn<AccountCallOptions['endPublishing']>(async () => {})
  const runQualification = vi.fn<RunQualificationProbe>()
  const fetch = vi.fn<HttpFetch>(service.fetch)
  const frame = { url: 'vyr://app/accounts' }
  const sender = { id: 1, mainFrame: frame, isDestroyed: () => false }
  let handler: ((event: IpcMainInvokeEvent, request: unknown) => Promise<unknown>) | undefined
  registerPlatformAuthBridge({
    ipc: {
      handle: (_channel, listener) => (handler = listener as typeof handler),
      removeHandler: () => (handler = undefined),
    },
    allowedSenders: new Set([1]),
    devUrl: undefined,
    apiBase: 'https://service.example',
    fetch,
    vault,
    manager,
    publishPages: pages,
    endPublishing,
    runQualification,
  })
  const call = (request: unknown, from: unknown = { sender, senderFrame: frame }) =>
    handler!(from as IpcMainInvokeEvent, request)
  const auth = platformAuthFacet(call)
  const { token } = await signIn(service, 'client')

  const bind = async (platformKey: PlatformKey, accountName = '示例净水') => {
    const { operationId } = done(
      await auth.start(token, { platformKey, requestId: crypto.randomUUID() }),
    )
    return done(await auth.complete(token, operationId, accountName))
  }
  return {
    service,
    fetch,
    vault,
    pages,
    endPublishing,
    runQualification,
    call,
    auth,
    token,
    bind,
    received,
  }
}

function done<T>(reply: BridgeReply<T>): T {
  expect(reply).toMatchObject({ ok: true })
  return (reply as { data: T }).data
}
const refused = (code: string, message?: string) => ({
  ok: false,
  code,
  message: message ?? expect.any(String),
})

test('an account is bound, signed in again, replaced and removed, and the service never sees a login', async () => {
  const { auth, token, bind, vault, pages, received } = await accounts()
  const first = (await bind('csdn')).account!
  expect(done(await auth.list(token))).toMatchObject([
    { accountId: first.accountId, platformKey: 'csdn', pendingSync: false },
  ])

  const again = done(
    await auth.start(token, {
      platformKey: 'csdn',
      requestId: 'again',
      accountId: first.accountId,
      rowId: first.id,
      freshProfile: false,
    }),
  )
  const renamed = done(await auth.complete(token, again.operationId, '净水研发'))
  expect(renamed.account).toMatchObject({ id: first.id, accountName: '净水研发' })

  const replacing = done(await auth.replace(token, { rowId: first.id, requestId: 'replace' }))
  expect(replacing).toMatchObject({ status: 'waiting', replacingRowId: first.id })
  const second = done(await auth.complete(token, replacing.operationId, '新账号')).account!
  expect(second.id).not.toBe(first.id)
  expect(pages.closeAccount).toHaveBeenCalledWith(DEMO_IDS.client, first.accountId)
  expect(await vault.list(DEMO_IDS.client)).toMatchObject([{ accountId: second.accountId }])

  expect(done(await auth.remove(token, second.id))).toMatchObject({ status: 'unbound' })
  expect(await vault.list(DEMO_IDS.client)).toEqual([])
  expect(received.join()).not.toContain('geheim')
})

test("only this computer's accounts count towards its limit", async () => {
  const { service, auth, token, bind, vault } = await accounts()
  const start = () => auth.start(token, { platformKey: 'csdn', requestId: crypto.randomUUID() })
  const limit = (count: number) =>
    Object.assign(service.store.accounts.get(DEMO_IDS.client)!, { platformAccountLimit: count })
  limit(1)
  const { account } = await bind('csdn')
  const full = await start()
  expect(full).toEqual(refused('PLATFORM_ACCOUNT_LIMIT_REACHED'))
  await vault.remove(DEMO_IDS.client, account!.accountId) // as if bound on another one
  done(await start())
})

test('an account that came too late leaves this computer again', async () => {
  const { service, auth, token, bind, vault } = await accounts()
  await bind('csdn', 'A')
  const client = service.store.accounts.get(DEMO_IDS.client)!
  const { operationId } = done(
    await auth.start(token, { platformKey: 'csdn', requestId: 'request-1' }),
  )
  client.platformAccountLimit = 1
  expect(done(await auth.complete(token, operationId, 'B'))).toMatchObject({
    status: 'error',
    message: '本机该平台账号已达上限，请先管理本机账号；其他电脑不占用本机名额。',
  })
  expect(await vault.list(DEMO_IDS.client)).toMatchObject([{ accountName: 'A' }])
})

test('an account of another computer is neither replaced, refreshed nor removed here', async () => {
  const { auth, token, bind, vault, received } = await accounts()
  const { id: rowId, accountId } = (await bind('csdn')).account!
  await vault.remove(DEMO_IDS.client, accountId)
  received.length = 0
  const elsewhere = refused('ACCOUNT_NOT_LOCAL')
  expect(await auth.remove(token, rowId)).toEqual(elsewhere)
  expect(await auth.replace(token, { rowId, requestId: 'request-1' })).toEqual(elsewhere)
  expect(
    await auth.start(token, { platformKey: 'csdn', requestId: 'request-1', accountId, rowId }),
  ).toEqual(refused('ACCOUNT_CHANGED'))
  expect(received.join()).not.toContain('unbind')
})

test('a damaged login can be removed, and with it what a crash has left of it', async () => {
  const { auth, token, bind } = await accounts()
  const { id, accountId } = (await bind('csdn')).account!
  const folder = join(root, sha256(DEMO_IDS.client))
  const record = `${sha256(accountId)}.bin`
  const ofAnother = `${sha256('another')}.bin.${crypto.randomUUID()}.tmp`
  for (const name of [record, `${record}.${crypto.randomUUID()}.tmp`, ofAnother]) {
    writeFileSync(join(folder, name), 'damaged')
  }
  expect(await auth.list(token)).toEqual(refused('VAULT_UNREADABLE'))
  expect(done(await auth.remove(token, id))).toMatchObject({ status: 'unbound' })
  expect(readdirSync(folder)).toEqual([ofAnother])
})

test("an account that was unbound elsewhere stands in nobody's way, and a login that waits for its sync stays", async () => {
  const { service, auth, token, bind, vault, endPublishing } = await accounts()
  const platformAccountsOf = (id: string) => service.store.platformAccounts.get(id)!
  const first = (await bind('bilibili')).account!
  platformAccountsOf(first.id).status = 'unbound'
  const second = (await bind('bilibili')).account!
  expect(endPublishing.mock.calls).toEqual([[DEMO_IDS.client, first.accountId]])
  expect(await vault.list(DEMO_IDS.client)).toMatchObject([{ accountId: second.accountId }])

  const { accountId, id: rowId } = second
  const again = { platformKey: 'bilibili', requestId: 'again', accountId, rowId } as const
  const { operationId } = done(await auth.start(token, again))
  service.faults.add('POST /api/platform-accounts/:id/refresh', { kind: 'request-lost' })
  done(await auth.complete(token, operationId, '净水'))
  platformAccountsOf(rowId).status = 'unbound'
  await auth.openPublisher(token, rowId)
  expect(await vault.list(DEMO_IDS.client)).toMatchObject([{ accountId, pendingSync: true }])
  expect(await auth.restore(token, accountId)).toEqual(refused('ACCOUNT_UNBOUND'))
  expect(await vault.list(DEMO_IDS.client)).toEqual([])
})

test.each([
  ['whose account is unbound is removed', 'unbound', []],
  [
    'of which the service knows nothing is set aside',
    undefined,
    [expect.stringMatching(/damaged$/u)],
  ],
  ['of a bound account waits for its user', 'active', [expect.stringMatching(/bin$/u)]],
] as const)('a damaged login %s', async (_what, status, left) => {
  const { service, auth, token, bind } = await accounts()
  const { id, accountId } = (await bind('csdn')).account!
  const folder = join(root, sha256(DEMO_IDS.client))
  writeFileSync(join(folder, `${sha256(accountId)}.bin`), 'damaged')
  if (status) service.store.platformAccounts.get(id)!.status = status
  else service.store.platformAccounts.delete(id)
  const isHealed = status !== 'active'
  expect(await auth.list(token)).toEqual(
    isHealed ? { ok: true, data: [] } : refused('VAULT_UNREADABLE'),
  )
  expect(readdirSync(folder)).toEqual(left)
})

test.each<[string, (row: PlatformAccountRow) => object[]]>([
  ['nothing', () => []],
  ['less than a row', ({ accountId }) => [{ accountId, status: 'unbound' }]],
  [
    'a bound row and then an older one',
    (row) => [row, { ...row, id: 'older', status: 'unbound', bound: false }],
  ],
])('a list with %s costs no account its login', async (_what, answer) => {
  const { service, auth, token, bind } = await accounts()
  const account = (await bind('csdn')).account!
  const text = JSON.stringify(answer(account))
  const folder = join(root, sha256(DEMO_IDS.client))
  const file = `${sha256(account.accountId)}.bin`
  const readList = () => auth.openPublisher(token, account.id)
  service.faults.add('GET /api/platform-accounts', { kind: 'garbled', text })
  await readList()
  expect(readdirSync(folder)).toEqual([file])

  // Nor one that can't be read for a while.
  writeFileSync(join(folder, file), 'unreadable')
  service.faults.add('GET /api/platform-accounts', { kind: 'garbled', text })
  await readList()
  await readList()
  expect(readdirSync(folder)).toEqual([file])
})

test.each([
  ['with its answer lost is done', { kind: 'reply-lost' }, true],
  ['that never arrived leaves the login', { kind: 'request-lost' }, false],
] satisfies [string, Fault, boolean][])('an unbind %s', async (_what, fault, isDone) => {
  const { service, auth, token, bind, vault } = await accounts()
  const { id } = (await bind('csdn')).account!
  service.faults.add('POST /api/platform-accounts/:id/unbind', fault)
  expect((await auth.remove(token, id)).ok).toBe(isDone)
  expect(await vault.list(DEMO_IDS.client)).toHaveLength(isDone ? 0 : 1)
})

test('a replacement that the service did not make leaves the replaced login alone', async () => {
  const { service, auth, token, bind, vault } = await accounts()
  const replaced = (await bind('csdn')).account!
  const { operationId, accountId } = done(
    await auth.replace(token, { rowId: replaced.id, requestId: 'request-1' }),
  )
  service.faults.add('POST /api/platform-accounts/:id/replace', {
    kind: 'garbled',
    text: JSON.stringify({ ...replaced, accountId, accountName: 'B' }),
  })
  expect(done(await auth.complete(token, operationId, 'B')).status).toBe('sync_failed')
  expect(await vault.list(DEMO_IDS.client)).toHaveLength(2)
  // Here the service had carried it out after all, and the same request brings the true answer.
  expect(done(await auth.restore(token, accountId))).toMatchObject({ accountName: 'B' })
  expect(await vault.list(DEMO_IDS.client)).toMatchObject([{ accountId, pendingSync: false }])
})

test.each<[what: string, fault: Fault, code: string, message: string]>([
  ['a lost line', { kind: 'request-lost' }, 'CLOUD_UNAVAILABLE', '无法连接服务，请检查网络后重试'],
  ['an unreadable reply', { kind: 'garbled' }, 'INVALID_SERVER_RESPONSE', '服务响应格式无效'],
  [
    'a reply that is no list',
    { kind: 'garbled', text: '{}' },
    'INVALID_SERVER_RESPONSE',
    '账号列表响应无效，请刷新后重试',
  ],
  ['a foreign account', { kind: 'refused', status: 403 }, 'FORBIDDEN', '当前账号没有此操作权限'],
  [
    'a final conflict',
    { kind: 'refused', status: 409, code: 'ACCOUNT_UNBOUND' },
    'ACCOUNT_UNBOUND',
    '该账号已解绑，请返回列表重新添加账号。',
  ],
  [
    'any other conflict',
    { kind: 'refused', status: 409, code: 'ELSE' },
    'ACCOUNT_CHANGED',
    '账号状态已变化，请刷新账号列表后重试',
  ],
  [
    'a redirect',
    { kind: 'refused', status: 302 },
    'CLOUD_REQUEST_FAILED',
    '账号信息同步失败，请重试',
  ],
])('the user reads our own words after %s', async (_what, fault, code, message) => {
  const { service, auth, token } = await accounts()
  service.faults.add('GET /api/platform-accounts', fault)
  expect(await auth.openPublisher(token, 'row-1')).toEqual({ ok: false, code, message })
})

test('a reply without content is none', async () => {
  const { fetch, auth, token } = await accounts()
  fetch.mockResolvedValueOnce(new Response(null, { status: 204 }))
  expect(await auth.list(token)).toEqual(refused('INVALID_SERVER_RESPONSE', '服务响应格式无效'))
})

test('a change of login ends what the former one had begun, also a call on its way', async () => {
  const { service, fetch, auth, token, pages } = await accounts()
  done(await auth.start(token, { platformKey: 'csdn', requestId: 'request-1' }))
  const { token: next } = await signIn(service, 'client')
  fetch.mockImplementationOnce(service.fetch) // whose token it is
  fetch.mockImplementationOnce(async (...accountList) => {
    expect(done(await auth.current(next))).toBeNull()
    return service.fetch(...accountList)
  })
  const late = await auth.openPublisher(token, 'row-1')
  expect(late).toEqual(refused('SESSION_CHANGED', '登录账号已变化，请刷新页面'))
  expect(pages.revoke).toHaveBeenCalledOnce()

  service.store.sessions.delete(next)
  expect(await auth.list(next)).toEqual(refused('SESSION_EXPIRED', '登录已失效，请重新登录客户端'))
  expect(pages.revoke).toHaveBeenCalledTimes(2)
  const { token: agent } = await signIn(service, 'agent')
  expect(await auth.list(agent)).toEqual(refused('CLIENT_REQUIRED', '请使用客户端账号登录'))
})

test("what can't be understood or trusted never reaches the service", async () => {
  const { auth, call, token, received } = await accounts()
  received.length = 0
  const frame = { url: 'vyr://app/api/x' }
  const page = { sender: { id: 1, mainFrame: frame }, senderFrame: frame }
  expect(await call({ action: 'list', token }, page)).toMatchObject({ code: 'UNTRUSTED_RENDERER' })
  expect(await call({ action: 'list', token, url: '' })).toEqual(
    refused('INVALID_REQUEST', '本机请求格式无效'),
  )
  expect(await call({ action: 'export', token })).toEqual(
    refused('INVALID_REQUEST', '不支持的本机操作'),
  )
  expect(await auth.list('1234567')).toEqual(refused('SESSION_EXPIRED', '请重新登录客户端'))
  expect(await auth.detach()).toEqual({ ok: true, data: null })
  expect(received).toEqual([])
})

test.each<[action: string, args: unknown, code: string, message: string]>([
  ['list', { all: true }, 'INVALID_REQUEST', '本机请求格式无效'],
  ['current', 'x', 'INVALID_REQUEST', '本机请求格式无效'],
  ['status', { operationId: '' }, 'INVALID_REQUEST', '授权任务标识无效'],
  ['remove', { rowId: 'a', accountId: 'b' }, 'INVALID_REQUEST', '账号标识无效'],
  ['openManager', { rowId: 'a', accountId: 'b' }, 'INVALID_REQUEST', '账号标识无效'],
  ['replace', { rowId: 'a' }, 'INVALID_AUTH_REQUEST', '换绑参数无效'],
  ['start', { platformKey: 'weibo', requestId: 'a' }, 'INVALID_AUTH_REQUEST', '平台授权参数无效'],
  [
    'start',
    { platformKey: 'csdn', requestId: 'a', accountId: 'b' },
    'INVALID_AUTH_REQUEST',
    '刷新授权需要对应的账号行',
  ],
  [
    'start',
    { platformKey: 'csdn', requestId: 'a', replaceRowId: 'b', replaceAccountId: 'c' },
    'INVALID_AUTH_REQUEST',
    '请使用换绑入口',
  ],
])('%s refuses %j', async (action, args, code, message) => {
  const { call, token } = await accounts()
  expect(await call({ action, token, args })).toEqual({ ok: false, code, message })
})

test("a platform's page opens for the account that was meant and no other", async () => {
  const { auth, token, bind, pages } = await accounts()
  const { id: rowId, accountId } = (await bind('csdn')).account!
  pages.open.mockResolvedValue({ rowId, platformKey: 'csdn', reused: false })
  done(await auth.openManager(token, { rowId, accountId, platformKey: 'csdn' }))
  expect(pages.open).toHaveBeenLastCalledWith(
    expect.objectContaining({ ownerId: DEMO_IDS.client }),
    expect.objectContaining({ id: rowId }),
    expect.any(Function),
    { purpose: 'management' },
  )
  expect(await auth.openDrafts(token, { rowId, accountId: 'b', platformKey: 'csdn' })).toEqual(
    refused('ACCOUNT_CHANGED'),
  )
  expect(await auth.openQualification(token, rowId)).toEqual(
    refused('INVALID_REQUEST', '此平台没有转正答题入口'),
  )
  expect(pages.open).toHaveBeenCalledOnce()
})

test('the service hears of the qualifications that it keeps', async () => {
  const { service, auth, token, bind, runQualification, received } = await accounts()
  const { id } = (await bind('csdn')).account!
  const probe = async (code: QualificationCode) => {
    runQualification.mockResolvedValue({ outcome: 'blocked', code, observedAt: '2026-03-01' })
    return done(await auth.probeQualification(token, id))
  }
  const blocked = { outcome: 'blocked', qualificationAt: '2026-03-01' }
  expect(await probe('CSDN_REALNAME_REQUIRED')).toMatchObject(blocked)
  expect(received.join()).not.toContain('qualification-probe')
  expect(await probe('SH_REALNAME_REQUIRED')).toMatchObject(blocked)
  expect(received.join()).toContain('qualification-probe')
  service.faults.add('POST /api/platform-accounts/:id/qualification-probe', {
    kind: 'request-lost',
  })
  expect(await probe('SH_REALNAME_REQUIRED')).toMatchObject(blocked)

  runQualification.mockClear()
  service.store.platformAccounts.get(id)!.status = 'expired'
  expect(done(await auth.probeQualification(token, id))).toEqual({ outcome: 'inconclusive' })
  expect(runQualification).not.toHaveBeenCalled()
  const { id: ctrip } = (await bind('ctrip')).account!
  expect(await auth.probeQualification(token, ctrip)).toEqual(
    refused('INVALID_REQUEST', '此平台没有资格预检'),
  )
})

test('a qualification that was reported is answered, even if the login has ended since', async () => {
  const { service, fetch, auth, token, bind, runQualification } = await accounts()
  const { id } = (await bind('csdn')).account!
  const code = 'SH_REALNAME_REQUIRED'
  runQualification.mockImplementation(async () => {
    fetch.mockImplementationOnce(async (...report) => {
      await auth.detach()
      return service.fetch(...report)
    })
    return { outcome: 'blocked', code, observedAt: '2026-03-01' }
  })
  const answer = done(await auth.probeQualification(token, id))
  expect(answer).toEqual({ outcome: 'blocked', code, qualificationAt: '2026-03-01' })
})
