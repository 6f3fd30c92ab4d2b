import { startSocksProxy, startWebProxy } from '../desktop/electron/core/proxy-testing.ts'
import { createDemoService, type DemoService } from '../service/app.ts'
import { listen } from '../service/listen.ts'
import { DEMO_IDS } from '../service/seed/accounts.ts'
import type { Client } from './client/client.ts'
import { expect, test } from './client/fixtures.ts'
import { announceVideo, uploadVideo } from './client/videos.ts'

const accountId = DEMO_IDS.client

/** What the client last told of itself. */
const activity = ({ store }: Pick<DemoService, 'store'>) =>
  [...store.devices.values()].findLast((device) => device.activity)?.activity

test('a signed-in client reports its health and answers every command', async ({
  startSignedIn,
  service,
}) => {
  await startSignedIn()
  await expect.poll(() => activity(service)).toBeDefined()
  await expect.poll(() => service.control.isConnected(accountId)).toBe(true)

  const answers = [
    ['report-status', 'completed'],
    ['flush-diagnostics', 'completed'],
    // Nothing to check: the command itself is admitted.
    ['check-platform-logins', 'completed'],
    // Only installed clients update themselves.
    ['update-client', 'failed'],
    ['force-update-client', 'failed'],
    ['start-monitoring', 'failed', { monitor: { jobId: crypto.randomUUID(), engines: ['qwen'] } }],
    ['recheck-publishing-result', 'failed', { taskId: crypto.randomUUID() }],
  ] as const
  for (const [kind, status, parameters] of answers) {
    const { status: answered, reason } = await service.control.send(accountId, kind, parameters)
    expect([kind, answered, reason]).toEqual([
      kind,
      status,
      status === 'failed' ? 'operation-failed' : undefined,
    ])
  }
  expect(activity(service)).toMatchObject({
    clientInfo: { platform: process.platform, buildRevision: 'development' },
    connection: { control: { state: 'connected', failureCount: 0 } },
    diagnostics: { pendingCount: 0, durable: true },
  })
})

const pageFetch = `fetch('/api/operation-logs', { headers: {
  Authorization: 'Bearer ' + localStorage.getItem('vyr_token') } }).then(() => true)`

for (const [who, route, ask] of [
  ["the console's page", '/api/operation-logs', (client) => client.page(pageFetch)],
  ['the host', '/api/desktop/monitor-tasks/list', (client) => client.ask('monitor', 'list', '')],
] satisfies [string, string, (client: Client) => Promise<unknown>][]) {
  test(`what ${who} asks tells the service which client it is`, async ({
    signedIn: client,
    service,
  }) => {
    // A heartbeat may be the next that the service sees.
    await expect
      .poll(async () => {
        await ask(client)
        const traces = [...service.store.devices.values()].map(({ trace }) => trace)
        return traces.find((trace) => trace?.route === route)
      })
      .toMatchObject({ metadata: 'reported', connection: { control: {} } })
  })
}

for (const [kind, startProxy] of [
  ['web', startWebProxy],
  ['SOCKS', startSocksProxy],
] as const) {
  test(`where a ${kind} proxy is the way out, commands and videos take it too`, async ({
    client,
    service,
    profile,
  }) => {
    const proxy = await startProxy(Number(new URL(service.origin).port))
    await client.see('#login-user')
    await client.evaluate(
      ({ session }, proxyRules) =>
        session.defaultSession.setProxy({ proxyRules, proxyBypassRules: '<-loopback>' }),
      proxy.name.replace('PROXY ', '').replace('SOCKS5 ', 'socks5://'),
    )
    await client.enter('client')
    await expect.poll(() => service.control.isConnected(accountId)).toBe(true)
    const { host } = new URL(service.origin)
    expect(new Set(proxy.asked)).toEqual(new Set([host]))
    const asked = proxy.asked.length

    const { path, session: upload } = announceVideo(service, profile)
    const { reply } = await uploadVideo(client, path, upload)
    expect(reply).toEqual({ ok: true, status: 200 })
    expect(proxy.asked.length).toBeGreaterThan(asked)
    proxy.close()
  })
}

test('a client comes back to a service that was away', async ({ startSignedIn }) => {
  const service = createDemoService()
  const first = await listen(service)
  await startSignedIn({ api: first.origin })
  await expect.poll(() => service.control.isConnected(accountId)).toBe(true)
  await first.close()
  await expect.poll(() => service.control.isConnected(accountId)).toBe(false)
  const second = await listen(service, Number(new URL(first.origin).port))
  await expect.poll(() => service.control.isConnected(accountId)).toBe(true)
  await second.close()
})

test('a failure is reported once, without a word of the page, even if the client dies meanwhile', async ({
  startSignedIn,
  service,
}) => {
  const reports = () =>
    [...service.store.errorLogs.values()].filter(({ logContent }) =>
      logContent.includes('"renderer"'),
    )
  const killed = await startSignedIn()
  await expect.poll(() => activity(service)).toBeDefined()
  service.faults.add('POST /api/error-logs', { kind: 'reply-lost' }, Infinity)
  await killed.page(`void setTimeout(() => {
    throw new Error('净水器秘方 token=planted-secret-1 https://vyr.example/a?code=planted-secret-2')
  })`)
  await expect.poll(() => reports().length).toBe(1)
  await killed.stop('SIGKILL')
  service.faults.clear()

  await startSignedIn()
  await expect.poll(() => service.control.isConnected(accountId)).toBe(true)
  await expect.poll(() => activity(service)).toMatchObject({ diagnostics: { durable: true } })
  expect((await service.control.send(accountId, 'flush-diagnostics')).status).toBe('completed')
  expect(reports()).toHaveLength(1)
  expect(JSON.stringify(reports())).not.toMatch(/planted-secret|净水器秘方/u)
})
