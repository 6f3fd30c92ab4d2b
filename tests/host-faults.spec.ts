import { rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { DemoService } from '../service/app.ts'
import type { Fault } from '../service/faults.ts'
import { PlatformModel } from '../sites/platform-model.ts'
import { PLATFORM_SITES } from '../sites/platforms.ts'
import { startSites } from '../sites/server.ts'
import type { Client } from './client/client.ts'
import { expect, test as base } from './client/fixtures.ts'
import { askPlatformAuth } from './client/platform-auth.ts'

const NAME = '净水日记'

/** Starts signed-in clients that find our stand-in of one platform. */
const test = base.extend<{ startSignedIn: () => Promise<Client> }>({
  startSignedIn: async ({ startClient, profile }, use) => {
    const sites = await startSites([PLATFORM_SITES.zhihu(new PlatformModel())])
    await use(async () => {
      const client = await startClient({ profile, switches: sites.switches })
      // The browser may or may not have saved the login of a client that was killed.
      if (!(await client.page(`localStorage.getItem('vyr_token')`))) await client.signIn('client')
      await expect.poll(() => client.page('location.pathname')).not.toBe('/login')
      return client
    })
    await sites.close()
  },
})

/** Signs in on the platform and answers the authorisation, ready to be completed. */
async function authorise(client: Client): Promise<string> {
  const requestId = crypto.randomUUID()
  const { operationId } = await askPlatformAuth(client, 'start', {
    platformKey: 'zhihu',
    requestId,
  })
  const window = await client.window('zhihu 账号授权')
  await window.type('input', NAME)
  await window.click('button')
  await expect
    .poll(async () => (await askPlatformAuth(client, 'status', operationId)).status)
    .toBe('ready')
  return operationId
}

/** The accounts under this name that the service knows. */
const rows = ({ store }: Pick<DemoService, 'store'>) =>
  [...store.platformAccounts.values()].filter(({ accountName }) => accountName === NAME)

test('a sign-in that goes wrong says so, and the next one works', async ({ client, service }) => {
  // Each message differs from the one before it, so that none is taken for the next.
  const faults: [Fault, string][] = [
    [{ kind: 'garbled' }, 'LOGIN_RESPONSE_INVALID: 登录响应无效，请稍后重试'],
    [{ kind: 'refused', status: 502, error: '服务维护中' }, 'LOGIN_FAILED: 服务维护中'],
    [{ kind: 'garbled', text: '{"token":"abcdefgh","user":{"id' }, 'LOGIN_RESPONSE_INVALID'],
    [{ kind: 'reply-lost' }, 'LOGIN_CLOUD_UNAVAILABLE: 无法连接服务，请检查网络后重试'],
  ]
  for (const [fault, message] of faults) {
    service.faults.add('POST /api/client-auth/login', fault)
    await client.signIn('client')
    await expect.poll(() => client.page('document.body.innerText')).toContain(message)
  }
  await client.signIn('client')
  await expect.poll(() => client.page('location.pathname')).toBe('/')
})

test('an account that cannot be stored here is not bound at the service either', async ({
  startSignedIn,
  profile,
  service,
}) => {
  const client = await startSignedIn()
  const operationId = await authorise(client)
  // Leads nowhere, so that not even an administrator can write there.
  const vault = join(profile, 'platform-credentials')
  symlinkSync(join(profile, 'removed', 'disk'), vault)
  const complete = () => askPlatformAuth(client, 'complete', operationId, NAME)
  await expect(complete()).rejects.toThrow('保存本机登录凭证失败，原登录凭证未更改')
  expect(rows(service)).toEqual([])

  rmSync(vault)
  expect((await complete()).status).toBe('completed')
  expect(rows(service)).toHaveLength(1)
})

test('a host that dies before it hears of a binding finds it again', async ({
  startSignedIn,
  service,
}) => {
  const killed = await startSignedIn()
  const operationId = await authorise(killed)
  service.faults.add('POST /api/platform-accounts/:key/bind', { kind: 'slow', ms: 60_000 })
  askPlatformAuth(killed, 'complete', operationId, NAME).catch(() => {})
  await expect.poll(() => rows(service)).toHaveLength(1)
  await killed.stop('SIGKILL')

  const client = await startSignedIn()
  const [stored] = await askPlatformAuth(client, 'list')
  expect(stored).toMatchObject({ accountName: NAME, pendingSync: true })
  await askPlatformAuth(client, 'restore', stored!.accountId)
  expect(await askPlatformAuth(client, 'list')).toMatchObject([{ pendingSync: false }])
  expect(rows(service)).toHaveLength(1)
})
