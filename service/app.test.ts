import { beforeEach, expect, test } from 'vitest'
import { createDemoService, type DemoService } from './app.ts'
import type { Fault } from './faults.ts'
import { call, signIn } from './testing.ts'

let service: DemoService
let token: string
beforeEach(async () => {
  service = createDemoService()
  ;({ token } = await signIn(service, 'user'))
})

const CATEGORIES = '/api/album/categories'
const newCategory = (name: string, key = 'request-1') => ({
  token,
  body: { name },
  headers: { 'idempotency-key': key },
})

async function categoryNames(): Promise<unknown[]> {
  const { body } = await call(service, 'GET', CATEGORIES, { token })
  return (body as unknown as { name: string }[]).map(({ name }) => name)
}

test('unknown routes and missing sign-ins answer in the form of every refusal', async () => {
  const unknown = await call(service, 'GET', '/api/nowhere', { token })
  expect(unknown).toEqual({ status: 404, body: { error: '接口不存在' } })
  const stranger = await call(service, 'GET', CATEGORIES)
  expect(stranger).toMatchObject({ status: 401, body: { code: 'SESSION_EXPIRED' } })
})

test('a write with a request id happens once, however often it is sent', async () => {
  const [first, second] = await Promise.all([
    call(service, 'POST', CATEGORIES, newCategory('活动海报')),
    call(service, 'POST', CATEGORIES, newCategory('活动海报')),
  ])
  expect(first).toMatchObject({ status: 201, body: { name: '活动海报' } })
  expect(second).toEqual(first)
  expect(await categoryNames()).toContain('活动海报')

  const other = await call(service, 'POST', CATEGORIES, newCategory('门店照片'))
  expect(other).toMatchObject({ status: 409, body: { code: 'IDEMPOTENCY_CONFLICT' } })
})

test('a refused write did not happen, so its request id may be used again', async () => {
  const refused = await call(service, 'POST', CATEGORIES, newCategory('', 'request-1'))
  expect(refused.status).toBe(400)
  const corrected = await call(service, 'POST', CATEGORIES, newCategory('活动海报', 'request-1'))
  expect(corrected.status).toBe(201)
})

test.each<[string, Fault, { reply: number | 'lost'; happened: boolean }]>([
  ['answers late', { kind: 'slow', ms: 20 }, { reply: 201, happened: true }],
  ['refuses', { kind: 'refused', status: 503 }, { reply: 503, happened: false }],
  ['loses the request', { kind: 'request-lost' }, { reply: 'lost', happened: false }],
  ['loses the reply', { kind: 'reply-lost' }, { reply: 'lost', happened: true }],
  ['never answers', { kind: 'silent' }, { reply: 'lost', happened: false }],
])('%s on purpose, and only once', async (_how, fault, { reply, happened }) => {
  service.faults.add('POST /api/album/categories', fault)
  // The runtime's own time-out signal may be collected as garbage before its time.
  const patience = new AbortController()
  if (fault.kind === 'silent') setTimeout(() => patience.abort(), 300)
  const send = (signal?: AbortSignal) =>
    service.fetch(CATEGORIES, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'idempotency-key': 'request-1' },
      body: JSON.stringify({ name: '活动海报' }),
      signal,
    })
  const outcome = await send(patience.signal).then(
    ({ status }) => status,
    () => 'lost',
  )
  expect(outcome).toBe(reply)
  expect((await categoryNames()).includes('活动海报')).toBe(happened)
  expect((await send()).status).toBe(201)
})

test('a question that is cancelled while a client asks it ends there, too, and stays cancelled', async () => {
  const order = { questionIds: ['question-3'], engines: ['qwen'] }
  await call(service, 'POST', '/api/monitor/monitor-1/execute', { token, body: order })
  const job = [...service.store.monitorJobs.values()].at(-1)!
  const client = await signIn(service, 'client')
  const ask = (path: string, body: object) =>
    call(service, 'POST', `/api/desktop/${path}`, {
      token: client.token,
      headers: { 'x-vyr-desktop-device-id': 'attempt-1' },
      body: { monitorApiKey: '', ...body },
    })
  const claim = { requestId: 'request-1', engines: ['qwen'] }
  const { body: run } = await ask(`monitor-tasks/${job.id}/selected-runs`, claim)

  await call(service, 'POST', `/api/monitor/monitor-1/jobs/${job.id}/cancel`, { token, body: {} })
  const { leaseToken } = run
  const renewal = await ask(`monitor-runs/${String(run.id)}/progress`, { leaseToken, progress: 50 })
  expect(renewal).toMatchObject({ status: 409, body: { code: 'MONITOR_RUN_ENDED' } })
  expect(job.status).toBe('cancelled')
})
