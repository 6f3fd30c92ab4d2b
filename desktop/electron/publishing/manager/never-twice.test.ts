import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { LEASE_MS } from '../../../../service/families/publishing/publish-leases.ts'
import { OWNER, POST_URL, publishingScene, type TestHost } from '../testing.ts'

/** The road of a task, as disk, service and platform see it. */
const ROAD = [
  'send publish-tasks',
  'hear publish-tasks',
  'save claiming',
  'send claim',
  'hear claim',
  'save review',
  'prepare content',
  'save preparing',
  'fill',
  'save submit-intent',
  'send submit',
  'hear submit',
  'save executing',
  'click',
  'public',
  'save receipt',
  'send complete',
  'hear complete',
  'save done',
]

async function publish({ manager, context }: TestHost, taskId: string) {
  const { canApprove } = await manager.prepare(context, taskId)
  return canApprove ? manager.approve(context, taskId) : undefined
}

test('each step is on the disk before the service or the platform can see it', async () => {
  const scene = await publishingScene()
  const task = await scene.addTask()
  const host = scene.startHost()

  expect(await publish(host, task.id)).toMatchObject({ phase: 'done', message: '发布结果已同步' })
  expect(host.steps.taken).toEqual(ROAD)
  expect(task).toMatchObject({ status: 'published', publishedUrl: POST_URL, attempt: 1 })
  expect(host.manager.busy()).toBe(false)
})

/** What strikes a host when it is about to take a step. Answers what has to be waited for. */
type Mishap = (host: TestHost, taskId: string) => unknown

function breakFromNowOn({ steps }: TestHost, affected: RegExp): void {
  steps.before = (step) => {
    if (affected.test(step)) throw new Error('broken')
  }
}

const MISHAPS: Record<string, Mishap> = {
  'the host is killed': (host) => breakFromNowOn(host, /./u),
  'the disk fills up': (host) => breakFromNowOn(host, /^save/u),
  'no answer of the service arrives any more': (host) => breakFromNowOn(host, /^hear/u),
  'the user closes the task': ({ manager, context }, taskId) => manager.close(context, taskId),
  'the user signs out': ({ context }) => context.signOut(),
  'an update stops publishing': ({ manager }) => manager.stopForUpdate(),
}

describe.each(Object.entries(MISHAPS))('when %s', (_name, mishap) => {
  test.each([
    ['at once', 0],
    ['after the lease has run out', LEASE_MS],
  ])('at any step, and the next host starts %s', async (_when, pauseMs) => {
    const scene = await publishingScene()
    for (const step of ROAD) {
      const task = await scene.addTask()
      const first = scene.startHost()
      let struck: unknown
      first.steps.before = (next) => {
        if (next !== step) return
        first.steps.before = () => {}
        struck = mishap(first, task.id)
        first.steps.before(next)
      }
      await publish(first, task.id).catch(() => {})
      await struck
      first.manager.dispose()
      const left = await first.record(task.id)

      scene.advance(pauseMs)
      const second = scene.startHost()
      // A refused nonce is replaced only by the next call.
      await publish(second, task.id).catch(() => publish(second, task.id).catch(() => {}))
      const end = await second.record(task.id)

      const leases = [...scene.service.store.publishLeases.values()]
      const grants = leases
        .filter(({ taskId }) => taskId === task.id)
        .reduce((sum, lease) => sum + lease.grants, 0)
      const clicks = first.steps.count('click') + second.steps.count('click')
      const hadCrossed = first.steps.count('save submit-intent') > 0
      expect({
        step,
        clickedTooOften: clicks > Math.min(grants, 1),
        ranAgain: hadCrossed && second.steps.count('fill') > 0,
        lostReceipt: left?.receipt !== undefined && task.status !== 'published',
        hidesPost: clicks > 0 && end?.phase !== 'done' && end?.phase !== 'uncertain',
        hasEnded: task.status === 'failed' || /done|stopped|uncertain/u.test(end?.phase ?? ''),
      }).toEqual({
        step,
        clickedTooOften: false,
        ranAgain: false,
        lostReceipt: false,
        hidesPost: false,
        hasEnded: true,
      })
    }
  })
})

test('a lease that ends before the boundary lets nothing through it', async () => {
  const scene = await publishingScene()
  const task = await scene.addTask()
  const host = scene.startHost()
  host.steps.before = (step) => {
    if (step === 'fill') scene.advance(LEASE_MS)
  }

  await expect(publish(host, task.id)).rejects.toMatchObject({ code: 'PUBLISH_LEASE_ENDED' })
  expect(host.steps.count('click')).toBe(0)
  expect(await publish(host, task.id)).toBeUndefined()
  expect(await host.record(task.id)).toMatchObject({
    phase: 'uncertain',
    failureDelivery: { state: 'pending', outcome: 'uncertain' },
  })
})

test('a retry that was killed past the boundary stays uncertain, though the service requeues it', async () => {
  const scene = await publishingScene()
  const task = await scene.addTask({ status: 'failed', attempt: 1 })
  const first = scene.startHost()
  await first.manager.retry(first.context, task.id)
  first.steps.before = (step) => {
    if (first.steps.count('click') > 0) throw new Error(`killed before ${step}`)
  }
  await first.manager.approve(first.context, task.id).catch(() => {})
  Object.assign(task, { status: 'queued', error: '执行已中断，等待重新领取' })

  const second = scene.startHost()
  expect(await second.manager.prepare(second.context, task.id)).toMatchObject({
    phase: 'uncertain',
  })
  expect(second.steps.count('send claim')).toBe(0)
})

test.each([
  ['their owner says that nothing was published', 'not-published', 'review'],
  ['they are only marked as failed', undefined, 'uncertain'],
] as const)('a task past the boundary can be tried again when %s', async (_when, result, phase) => {
  const scene = await publishingScene()
  const task = await scene.addTask()
  const { manager, context, adapter } = scene.startHost()
  adapter.script = async ({ beforeSubmit }) => {
    await beforeSubmit()
    throw new Error('the window was closed before any click')
  }
  await manager.prepare(context, task.id)
  await manager.approve(context, task.id).catch(() => {})
  const confirmed = { confirmedAt: task.updatedAt, confirmedBy: OWNER }
  Object.assign(task, { status: 'failed', manualResult: result && { result, ...confirmed } })

  expect(await manager.retry(context, task.id)).toMatchObject({ phase })
})

test('a finished attempt is not claimed again while the service still shows it running', async () => {
  const scene = await publishingScene()
  const task = await scene.addTask()
  const host = scene.startHost()
  await publish(host, task.id)
  task.status = 'running'

  expect(await host.manager.prepare(host.context, task.id)).toMatchObject({ phase: 'done' })
})

test('two approvals at once publish once', async () => {
  const scene = await publishingScene()
  const task = await scene.addTask()
  const { manager, context, steps } = scene.startHost()
  await manager.prepare(context, task.id)

  const answers = await Promise.all([
    manager.approve(context, task.id),
    manager.approve(context, task.id),
  ])
  expect(answers).toMatchObject([{ phase: 'done' }, { phase: 'done' }])
  expect(steps.count('click')).toBe(1)
})

test.each([
  ['is damaged', (file: string) => writeFileSync(file, '{"version":1,')],
  ['belongs to another task', (file: string, other: string) => copyFileSync(other, file)],
])('a task whose record %s is never claimed, and the file is kept', async (_name, spoil) => {
  const scene = await publishingScene()
  const [task, other] = [await scene.addTask(), await scene.addTask()]
  const host = scene.startHost()
  await publish(host, other.id)
  const file = host.journal.file(OWNER, task.id)
  spoil(file, host.journal.file(OWNER, other.id))
  const content = readFileSync(file)

  for (const action of ['prepare', 'retry', 'approve', 'close', 'status'] as const) {
    await expect(host.manager[action](host.context, task.id)).rejects.toMatchObject({
      code: 'JOURNAL_UNREADABLE',
    })
  }
  expect(task).toMatchObject({ status: 'queued', attempt: 0 })
  expect(readFileSync(file)).toEqual(content)
})
