import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from '../../app.ts'
import { DEMO_IDS, DEMO_PASSWORD } from '../../seed/accounts.ts'
import { seededId } from '../../seed/organisation.ts'
import { call, signIn } from '../../testing.ts'

let service: DemoService
let now: number
beforeEach(() => {
  now = Date.now()
  service = createDemoService({ clock: () => now })
})

const CHAIN = `/api/auth/accounts/${seededId('chain')}`
const COMPUTERS = `${CHAIN}/login-group/devices`
const GROUP = `/api/auth/accounts/${DEMO_IDS.user}/login-group`

test.each<['agent' | 'partner' | 'user' | 'client' | 'platform', string, string, number]>([
  ['agent', 'GET', `${CHAIN}/login-group`, 403],
  ['user', 'PUT', GROUP, 403],
  ['agent', 'GET', `${CHAIN}/client-monitoring`, 403],
  ['client', 'POST', `${COMPUTERS}/demo-computer-1/commands`, 403],
  ['platform', 'POST', `${GROUP}/devices/demo-computer-1/commands`, 404],
  ['agent', 'PUT', '/api/settings/desktop-ai-assist', 403],
  ['agent', 'POST', '/api/auth/migrate-account', 403],
  ['agent', 'GET', `/api/auth/agent-accounts?agentId=${seededId('agent-south')}`, 403],
  ['partner', 'POST', '/api/auth/accounts/clear-independent-model-marks', 403],
  ['agent', 'PUT', `/api/auth/users/${seededId('lighting')}`, 404],
  ['agent', 'DELETE', `/api/auth/users/${DEMO_IDS.partner}`, 404],
  ['partner', 'POST', `/api/auth/impersonate/user/${DEMO_IDS.shop}`, 404],
  ['partner', 'GET', `/api/auth/partners/${seededId('partner-suzhou')}/users`, 404],
])('the %s gets nothing from %s %s', async (role, method, path, status) => {
  const { token } = await signIn(service, role)
  const body = method === 'GET' ? undefined : {}
  expect((await call(service, method, path, { token, body })).status).toBe(status)
})

test('a demo computer obeys after two seconds; one that is away gets no command', async () => {
  const { token } = await signIn(service, 'platform')
  const send = (computer: number) =>
    call(service, 'POST', `${COMPUTERS}/demo-computer-${computer}/commands`, {
      token,
      body: { id: crypto.randomUUID(), kind: 'pause-publishing' },
    })
  expect((await send(5)).status).toBe(409)
  expect((await send(2)).body.status).toBe('issued')
  now += 2000
  const { body } = await call(service, 'GET', `${CHAIN}/client-monitoring`, { token })
  expect((body.devices as unknown[])[1]).toMatchObject({
    runtime: { queue: { enabled: false } },
    commands: [{ status: 'completed' }],
  })
})

test('an unlinked client is signed out and loses the password; its web user stays', async () => {
  const { token } = await signIn(service, 'platform')
  const sessions = [await signIn(service, 'client'), await signIn(service, 'user')]
  const body = {
    revision: 1,
    clientAccountIds: [],
    defaultClientAccountId: '',
    platformAccountLimit: 1,
  }
  await call(service, 'PUT', GROUP, { token, body })
  const replies = await Promise.all([
    ...sessions.map((session) => call(service, 'GET', '/api/auth/me', session)),
    call(service, 'POST', '/api/client-auth/login', {
      body: { username: 'client', password: DEMO_PASSWORD },
    }),
  ])
  expect(replies.map(({ status }) => status)).toEqual([401, 200, 401])
})
