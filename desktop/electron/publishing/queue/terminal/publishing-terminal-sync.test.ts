import { expect, test, vi } from 'vitest'
import { LEASE_MS } from '../../../../../service/families/publishing/publish-leases.ts'
import type { PublishTask } from '../../../../../service/families/publishing/publish-tasks.ts'
import { publishingScene, type PublishingScene } from '../../testing.ts'
import { terminalSyncVerifier } from './publishing-terminal-sync.ts'
import { AUTOMATIC, startQueueHost } from '../testing.ts'

const FAIL = 'POST /api/desktop/publish-queue/:id/fail'
const refused = (code: string) => ({ kind: 'refused', status: 409, code }) as const

/** A new host, after one that died at this step of a task. */
async function afterCrashAt(step: string) {
  const scene = await publishingScene()
  const task = await scene.addTask({ id: 'task' })
  const dead = startQueueHost(scene)
  await dead.queue.start(dead.context, AUTOMATIC)
  dead.dieAt(step)
  await dead.tick()
  return { scene, task, faults: scene.service.faults, ...startQueueHost(scene) }
}

test.each([
  ['save preparing', 'stopped', 'not-submitted', 'failed'],
  ['public', 'uncertain', 'uncertain', 'uncertain'],
  // The service has granted nothing, but this computer cannot know that.
  ['send submit', 'uncertain', 'uncertain', 'uncertain'],
])('an attempt cut short at "%s" is reported', async (step, phase, outcome, status) => {
  const { scene, task, sync, record } = await afterCrashAt(step)
  scene.advance(LEASE_MS)
  await sync()
  expect(task.status).toBe(status)
  expect(await record('task')).toMatchObject({
    phase,
    failureDelivery: { state: 'delivered', reason: 'interrupted', outcome },
  })
})

test('a receipt is delivered as soon as its owner signs in, from any page of the list', async () => {
  const { scene, task, manager, journal, context, record } = await afterCrashAt('send complete')
  for (let index = 0; index < 150; index += 1) await scene.addTask({ id: `other-${index}` })
  manager.addVerifier(terminalSyncVerifier({ manager, journal }))
  manager.attach(context)
  await expect.poll(() => record('task')).toMatchObject({ phase: 'done' })
  expect(task.status).toBe('published')
})

test.each<[string, Partial<PublishTask>]>([
  ['has been published', { status: 'published' }],
  ['was queued anew', { status: 'queued' }],
  ['has another attempt', { attempt: 2 }],
  ['is being cancelled', { cancelRequested: true }],
])('nothing is reported over a task that %s', async (_what, changes) => {
  const { task, faults, steps, sync, record } = await afterCrashAt('fill')
  faults.add(FAIL, refused('PUBLISH_STATE_CONFLICT'))
  expect(await sync()).toBe(15_000)
  expect((await record('task'))?.terminalDeliveryConflict).toBeUndefined()

  Object.assign(task, changes)
  await sync()
  expect(steps.count('send fail')).toBe(1)
  expect(await record('task')).toMatchObject({
    terminalDeliveryConflict: 'PUBLISH_STATE_CONFLICT',
    failureDelivery: { state: 'pending' },
  })
})

test('a receipt that the service turns down is kept, and not sent again', async () => {
  const { scene, task, faults, steps, sync, tick, queue, context, record } =
    await afterCrashAt('send complete')
  faults.add('POST /api/desktop/publish-queue/:id/complete', refused('PUBLISH_RECEIPT_CONFLICT'), 2)
  await sync()
  await sync()
  expect(steps.count('send complete')).toBe(1)
  expect(await record('task')).toMatchObject({
    phase: 'receipt',
    terminalDeliveryConflict: 'PUBLISH_RECEIPT_CONFLICT',
  })

  scene.advance(LEASE_MS)
  await queue.start(context, AUTOMATIC)
  for (let minute = 0; minute < 5; minute += 1) {
    await tick()
    scene.advance(60_000)
  }
  expect(steps.count('send complete')).toBe(1)
  // Somebody has looked after the task since.
  task.updatedAt = scene.service.store.now().toISOString()
  await tick()
  expect(steps.count('send complete')).toBe(2)
})

test('an older service gets the report again without code and stage', async () => {
  const { task, manager, context, faults, sync, record } = await afterCrashAt('fill')
  const failure = { code: 'ZH_FILL_FAILED', stage: 'writing' } as const
  await manager.save(context, { ...(await record('task'))!, failure }, 'stopped')
  faults.add(FAIL, refused('INVALID_PUBLISH_REQUEST'))
  await sync()
  expect(task).toMatchObject({ status: 'failed', error: '本机执行已中断' })
  expect(await record('task')).toMatchObject({ failure })
})

test.each([
  ['expires its account', 'expired', async () => {}],
  [
    'leaves a login alone that is newer',
    'active',
    (scene: PublishingScene) => scene.authorize('zhihu'),
  ],
])('the late report of a lost login %s', async (_what, status, signIn) => {
  const { scene, task, manager, context, sync, record } = await afterCrashAt('fill')
  const failure = { code: 'ZH_LOGIN_REQUIRED', stage: 'login' } as const
  await manager.save(context, { ...(await record('task'))!, failure }, 'stopped')
  scene.advance(1000)
  await signIn(scene)
  await sync()
  expect(task.status).toBe('failed')
  expect(scene.service.store.platformAccounts.get(task.platformAccountId)?.status).toBe(status)
})

test('passes that fail are spaced out until one succeeds', async () => {
  const { task, faults, sync } = await afterCrashAt('fill')
  faults.add(FAIL, { kind: 'request-lost' })
  const page = JSON.stringify({ tasks: [{ ...task, id: 'again' }], nextCursor: 'again' })
  faults.add('GET /api/desktop/publish-tasks', { kind: 'garbled', text: page }, 4)
  const delays = [await sync(), await sync(), await sync(), await sync()]
  expect(delays).toEqual([30_000, 60_000, 60_000, 15_000])
})

test('an open review is left alone, and a settled record is read again only once it changes', async () => {
  const { scene, manager, journal, context, sync, record } = await afterCrashAt('send complete')
  const open = await scene.addTask()
  await manager.prepare(context, open.id)
  await sync()
  await sync()
  const read = vi.spyOn(journal, 'read')
  await sync()
  expect([read.mock.calls.length, open.status]).toEqual([0, 'running'])

  await manager.save(context, (await record('task'))!, 'receipt')
  await sync()
  expect(await record('task')).toMatchObject({ phase: 'done' })
})
