import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { call, signIn } from '../../testing.ts'
import { planRechecks } from './rechecks.ts'

const MINUTE_MS = 60_000

test('a recheck is held by one claim at a time, and only a completed report uses it up', async () => {
  let time = Date.parse('2026-03-04T03:00:00.000Z')
  const service = createDemoService({ clock: () => time })
  const tasks = [...service.store.publishTasks.values()]
  const task = tasks.find(({ status }) => status === 'published')!
  for (const other of tasks) other.rechecks = []
  Object.assign(task, planRechecks(task, '2026-02-25T03:00:00.000Z'))
  const { token } = await signIn(service, 'client')
  const path = '/api/desktop/publish-rechecks'
  const due = async () => (await call(service, 'GET', `${path}/due`, { token })).body.items
  const post = (action: string, body = {}) =>
    call(service, 'POST', `${path}/${task.rechecks?.[0]?.id}/${action}`, { token, body })
  const alive = { outcome: 'completed', state: 'alive', detail: 'verified' }

  expect(await due()).toMatchObject([{ taskId: task.id, node: 7 }])
  const lapsed = await post('claim')
  expect([await due(), (await post('claim')).status]).toEqual([[], 409])

  time += 10 * MINUTE_MS
  const deferred = await post('claim')
  expect((await post('result', { ...lapsed.body, ...alive })).status).toBe(409)
  await post('result', { ...deferred.body, outcome: 'deferred' })
  expect(await due()).toHaveLength(1)

  const last = await post('claim')
  await post('result', { ...last.body, ...alive })
  await post('result', { ...last.body, ...alive, state: 'gone' })
  expect([await due(), task.recheckSummary?.[7]?.state]).toEqual([[], 'alive'])
})
