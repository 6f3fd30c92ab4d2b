import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AuthOperationSnapshot, PlatformAccountRow } from '../bridge/platform-auth-channel.ts'
import { PLATFORM_KEYS, type PlatformKey } from '../bridge/platforms.ts'
import type { DemoService } from '../service/app.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import { PlatformModel } from '../sites/platform-model.ts'
import { PLATFORM_SITES } from '../sites/platforms.ts'
import { startSites } from '../sites/server.ts'
import type { Client } from './client/client.ts'
import { expect, test as base } from './client/fixtures.ts'
import { askPlatformAuth as ask } from './client/platform-auth.ts'

/** The client is signed in, and finds our stand-ins under the platforms' addresses. */
const test = base.extend<{ platforms: Record<PlatformKey, PlatformModel> }>({
  platforms: async ({}, use) => {
    const models = PLATFORM_KEYS.map((key) => [key, new PlatformModel()])
    await use(Object.fromEntries(models) as Record<PlatformKey, PlatformModel>)
  },
  client: async ({ startClient, platforms }, use) => {
    const sites = await startSites(PLATFORM_KEYS.map((key) => PLATFORM_SITES[key](platforms[key])))
    const client = await startClient({ switches: sites.switches })
    await client.signIn('client')
    await expect.poll(() => client.page('location.pathname')).toBe('/')
    await use(client)
    await sites.close()
  },
})

const requestId = () => crypto.randomUUID()

/** Signs in on the platform's own page, in the login window that the client has opened. */
async function signInOnPlatform(client: Client, platformKey: PlatformKey, name: string) {
  const window = await client.window(`${platformKey} 账号授权`)
  // Where there is no field, a phone knows whose it is.
  if (await window.page('document.querySelector("input") !== null')) {
    await window.type('input', name)
  }
  await window.click('button')
}

/** Signs in and keeps the login under the name that the platform tells. Returns its row. */
async function finish(
  client: Client,
  { operationId, platformKey }: AuthOperationSnapshot,
  name: string,
): Promise<PlatformAccountRow> {
  await signInOnPlatform(client, platformKey, name)
  await expect
    .poll(() => ask(client, 'status', operationId), { message: platformKey, timeout: 15_000 })
    .toMatchObject({ status: 'ready', profileName: name })
  const { status, account } = await ask(client, 'complete', operationId, name)
  expect([platformKey, status]).toEqual([platformKey, 'completed'])
  return account!
}

async function bind(client: Client, platformKey: PlatformKey, name: string) {
  const started = await ask(client, 'start', { platformKey, requestId: requestId() })
  return finish(client, started, name)
}

/** Has the service order a check of all logins, and answers what it learned of these accounts. */
async function checkLogins(service: DemoService, accounts: readonly PlatformAccountRow[]) {
  const { store, control } = service
  await expect.poll(() => control.isConnected(DEMO_IDS.client)).toBe(true)
  const { id } = await control.send(DEMO_IDS.client, 'check-platform-logins')
  const report = () => store.deviceCommands.get(id)?.operation ?? {}
  await expect.poll(() => report().status, { timeout: 60_000 }).toBe('completed')
  const results = report().platforms as { accountId: string; outcome: string }[]
  return accounts.map((account) => [
    account.platformKey,
    results.find(({ accountId }) => accountId === account.accountId)?.outcome,
  ])
}

const openWindows = (client: Client) =>
  client.evaluate(({ BrowserWindow }) => BrowserWindow.getAllWindows().length)

/** All that the client has written to the disk. */
function filesOf({ profile }: Client): Buffer[] {
  return readdirSync(profile, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name)))
}

test('accounts of all platforms are bound by signing in there, and checked later', async ({
  client,
  platforms,
  service,
}) => {
  test.setTimeout(180_000)
  const accounts: PlatformAccountRow[] = []
  for (const platformKey of PLATFORM_KEYS) {
    const name = `${platformKey} 净水日记`
    platforms[platformKey].phoneAccount = name
    accounts.push(await bind(client, platformKey, name))
  }
  const identified = accounts.map(({ platformKey, accountId, accountName }) => ({
    platformKey,
    accountId,
    accountName,
  }))
  expect(identified.map(({ accountName }) => accountName)).toEqual(
    PLATFORM_KEYS.map((key) => `${key} 净水日记`),
  )
  const stored = await ask(client, 'list')
  expect(stored).toHaveLength(accounts.length)
  for (const account of identified) {
    expect(stored).toContainEqual(expect.objectContaining({ ...account, pendingSync: false }))
  }
  expect(await openWindows(client)).toBe(1)

  const logins = identified.flatMap(({ platformKey, accountName }) => [
    ...platforms[platformKey].account(accountName).logins,
  ])
  expect(logins).toHaveLength(accounts.length)
  const files = filesOf(client)
  expect(logins.filter((login) => files.some((file) => file.includes(login)))).toEqual([])

  expect(await checkLogins(service, accounts)).toEqual(PLATFORM_KEYS.map((key) => [key, 'ready']))
  // Zhihu's server tells it at once; CSDN shows it only in a window.
  platforms.zhihu.account('zhihu 净水日记').logins.clear()
  platforms.csdn.account('csdn 净水日记').blocked = true
  expect(await checkLogins(service, accounts)).toEqual(
    PLATFORM_KEYS.map((key) => [key, ['zhihu', 'csdn'].includes(key) ? 'expired' : 'ready']),
  )
  expect(await openWindows(client)).toBe(1)
})

test('a login that was given up leaves nothing', async ({ client, platforms, service }) => {
  const known = [...service.store.platformAccounts.values()]
  const { operationId } = await ask(client, 'start', {
    platformKey: 'zhihu',
    requestId: requestId(),
  })
  await signInOnPlatform(client, 'zhihu', '净水日记')
  await expect.poll(() => platforms.zhihu.account('净水日记').logins.size).toBe(1)
  expect(await ask(client, 'cancel', operationId)).toMatchObject({ status: 'cancelled' })
  expect(await openWindows(client)).toBe(1)
  expect(await ask(client, 'list')).toEqual([])
  expect([...service.store.platformAccounts.values()]).toEqual(known)
})

test('an account gives way to another one, and that one leaves for good', async ({
  client,
  platforms,
  service,
}) => {
  const first = await bind(client, 'bilibili', '净水日记')
  const started = await ask(client, 'replace', { rowId: first.id, requestId: requestId() })
  // The new window knows nothing of the account that it is to replace.
  const second = await finish(client, started, '滤芯笔记')
  const status = ({ id }: PlatformAccountRow) => service.store.platformAccounts.get(id)?.status
  expect([status(first), status(second)]).toEqual(['unbound', 'active'])
  expect(await ask(client, 'list')).toMatchObject([{ accountId: second.accountId }])

  // One media account can't be bound twice.
  const again = await ask(client, 'start', { platformKey: 'bilibili', requestId: requestId() })
  await expect(finish(client, again, '滤芯笔记')).rejects.toThrow('PLATFORM_ACCOUNT_ALREADY_BOUND')
  await ask(client, 'cancel', again.operationId)

  await ask(client, 'openPublisher', second.id)
  expect(await ask(client, 'remove', second.id)).toMatchObject({ status: 'unbound' })
  expect(await ask(client, 'list')).toEqual([])
  expect(await openWindows(client)).toBe(1)
  expect(platforms.bilibili.account('滤芯笔记').logins.size).toBe(2)
})

/** What a person sees of the page that was opened for an account. */
async function readPage(client: Client, title: string) {
  const window = await client.window(title)
  const [account, address] = await window.page<string[]>(
    '[document.querySelector("#account")?.textContent, location.href]',
  )
  return { account, address }
}

test("platforms' own pages open with each account's own login", async ({ client }) => {
  for (const name of ['净水日记', '滤芯笔记']) {
    const { id } = await bind(client, 'bilibili', name)
    expect(await ask(client, 'openPublisher', id)).toMatchObject({ reused: false })
  }
  for (const name of ['净水日记', '滤芯笔记']) {
    expect(await readPage(client, `B站专栏 · ${name} · 手动发布页`)).toMatchObject({
      account: name,
      address: 'https://member.bilibili.com/york/read-editor',
    })
  }
  const { id, accountId } = await bind(client, 'zhihu', '净水日记')
  const zhihu = { rowId: id, accountId, platformKey: 'zhihu' } as const
  expect(await ask(client, 'openDrafts', zhihu)).toMatchObject({ destination: 'drafts' })
  expect(await readPage(client, '知乎 · 净水日记 · 草稿与作品')).toMatchObject({
    account: '净水日记',
    address: 'https://www.zhihu.com/creator/manage/draft',
  })
})

test('who signs in to WeChat again on its own page need not do it once more for the client', async ({
  client,
  platforms,
  service,
}) => {
  const wechat = platforms.wechat_mp
  const account = await bind(client, 'wechat_mp', wechat.phoneAccount)
  const [former] = await ask(client, 'list')
  wechat.account(wechat.phoneAccount).logins.clear()
  const opening = ask(client, 'openPublisher', account.id)
  const title = `微信公众号 · ${wechat.phoneAccount} · 手动发布页`
  const window = await client.window(title)
  await window.click('button')
  await opening
  expect((await readPage(client, title)).address).toContain('/cgi-bin/appmsg?')
  await expect
    .poll(async () => (await ask(client, 'list'))[0]?.verifiedAt)
    .not.toBe(former?.verifiedAt)
  expect(await checkLogins(service, [account])).toEqual([['wechat_mp', 'ready']])
})
