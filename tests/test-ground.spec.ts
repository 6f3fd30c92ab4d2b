import { DEMO_IDS } from '../service/seed/accounts.ts'
import { PlatformModel } from '../sites/platform-model.ts'
import { practiceEditor } from '../sites/practice-editor/practice-editor.ts'
import { bindAccount, startBinding } from './client/accounts.ts'
import type { Client } from './client/client.ts'
import { DAY, HOUR, MINUTE } from './client/clock.ts'
import { expect, test } from './client/fixtures.ts'

// What all other tests of the running client rely on.

const EDITOR = 'https://editor.practice.example/'

async function visitEditor(client: Client) {
  await client.see('#login-user')
  await client.evaluate(({ BrowserWindow }, url) => {
    new BrowserWindow({ width: 900, height: 700 }).loadURL(url).catch(() => {})
  }, EDITOR)
}

test("moved time runs out on the host's waits, and not before they are due", async ({
  signedIn: client,
  clock,
}) => {
  const { operationId, expiresAt } = await startBinding(client, 'zhihu')
  const status = async () => (await client.ask('auth', 'status', operationId)).status
  await clock.advanceTo(Date.parse(expiresAt) - MINUTE)
  expect(await status()).toBe('waiting')
  await clock.advance(MINUTE)
  // Nobody has asked since, so it is a timer that closes the window.
  await expect.poll(() => client.windows()).toHaveLength(1)
  expect(await status()).toBe('timeout')
})

test('host and service agree on moved time, and so does a client that starts later', async ({
  startSignedIn,
  clock,
  service,
}) => {
  const first = await startSignedIn()
  await clock.advance(3 * DAY)
  const row = await bindAccount(first, 'zhihu')
  const [stored] = await first.ask('auth', 'list')
  await expect.poll(() => service.control.isConnected(DEMO_IDS.client)).toBe(true)
  await clock.advance(5 * MINUTE, { stepMs: 15_000 })
  expect((await service.control.send(DEMO_IDS.client, 'report-status')).status).toBe('completed')
  await first.stop()

  const { expiresAt } = await startBinding(await startSignedIn(), 'sohu')
  for (const instant of [row.boundAt, stored!.savedAt, expiresAt]) {
    expect(Math.abs(Date.parse(instant) - clock.now())).toBeLessThan(HOUR)
  }
})

for (const where of ['page', 'host', 'frame'] as const) {
  test(`a captcha (${where}) gives way to a click`, async ({ startClient, serveSites }) => {
    const sites = await serveSites([practiceEditor(new PlatformModel())])
    const client = await startClient({ switches: sites.switches })
    sites.faults.add('GET editor.practice.example/', { kind: 'captcha', where })
    await visitEditor(client)
    const window = await client.window({ address: /^https:/u })
    const challenge = where === 'frame' ? await window.frame('captcha.qq.com/verify') : window
    await challenge.click({ role: 'button', name: '完成验证' })
    await window.gone('.captcha-container')
    await window.click('.ProseMirror')
  })
}

test('a site can lead away by script and open a popup, and logs what it was asked', async ({
  startClient,
  serveSites,
}) => {
  const sites = await serveSites([practiceEditor(new PlatformModel())])
  const client = await startClient({ switches: sites.switches })
  const elsewhere = 'https://www.practice.example/p/1?from=editor'
  sites.faults.add('GET editor.practice.example/', {
    kind: 'redirect',
    to: elsewhere,
    by: 'script',
  })
  sites.faults.add('GET */p/1', { kind: 'popup', address: 'https://www.practice.example/p/2' })
  await visitEditor(client)
  await client.window({ address: '/p/2' })
  expect(sites.requests.list('GET */p/1')).toMatchObject([{ query: { from: 'editor' } }])
})

test('the console is used by what it shows', async ({ client }) => {
  await client.type({ name: '用户名/手机号' }, 'agent')
  await client.type({ name: '密码' }, 'wrong')
  await client.click({ role: 'button', name: '登录' })
  await client.see({ role: 'alert', text: '密码' })
  await client.type({ name: '密码' }, 'vyr-demo')
  await client.press('Enter')
  await client.see({ role: 'link', name: '用户管理', within: { role: 'navigation' } })
  await client.click({ role: 'link', name: '操作日志' })
  await client.see({ css: '[aria-current=page]', text: '操作日志' })
  await client.open('/user-management')
  await client.see({ css: '[aria-current=page]', text: '用户管理' })
})
