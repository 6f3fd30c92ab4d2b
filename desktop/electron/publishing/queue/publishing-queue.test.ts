import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { publishFail } from '../publishing-error.ts'
import { OWNER, publishingScene, refusal, untilStopped } from '../testing.ts'
import { AUTOMATIC, startQueueHost, type QueueHost } from './testing.ts'

const HOUR_MS = 60 * 60 * 1000
const SCHEDULED = { ...AUTOMATIC, dailySchedule: { startDate: '2026-03-05' } }

/** It is 11:00 on 4 March in Beijing. */
async function setUp() {
  const scene = await publishingScene()
  return { scene, ...startQueueHost(scene) }
}

const savedFile = ({ preferences }: Pick<QueueHost, 'preferences'>): unknown =>
  JSON.parse(readFileSync(preferences.file(OWNER), 'utf8'))

test('a started queue publishes what is due by itself, and goes on after a restart', async () => {
  const scene = await publishingScene()
  const first = startQueueHost(scene, { pollMs: 5 })
  const tasks = [await scene.addTask(), await scene.addTask({ platformKey: 'csdn' })]
  const scheduledAt = new Date(scene.now() + HOUR_MS).toISOString()
  const later = await scene.addTask({ scheduledAt })
  await first.queue.start(first.context, AUTOMATIC)
  await expect.poll(first.status).toMatchObject({
    dueCount: 0,
    nextDueAt: scheduledAt,
    activeTask: null,
    waitingTasks: [],
    lastTask: { phase: 'done' },
  })
  expect([...tasks, later].map(({ status }) => status)).toEqual([
    'published',
    'published',
    'queued',
  ])

  first.queue.detach(first.context.scopeId)
  scene.advance(HOUR_MS)
  const second = startQueueHost(scene, { pollMs: 5 })
  expect(await second.status()).toMatchObject({ enabled: true, mode: 'automatic' })
  expect(second.resumeReceipts).toHaveBeenCalledWith(second.context)
  await expect.poll(() => later.status).toBe('published')
  expect([first.steps.count('click'), second.steps.count('click')]).toEqual([2, 1])
})

test('the window of the task in hand can be brought to the front', async () => {
  const { scene, queue, context, adapters, tick } = await setUp()
  await scene.addTask()
  await queue.start(context, AUTOMATIC)
  await expect(queue.focus(context)).rejects.toEqual(refusal('PUBLISH_WINDOW_UNAVAILABLE'))
  const focus = vi.fn<() => boolean>(() => true)
  adapters.zhihu.script = async (execution) => {
    execution.onWindowReady(focus)
    await queue.focus(context)
    return adapters.zhihu.publish(execution)
  }
  await tick()
  expect(focus).toHaveBeenCalledOnce()
})

describe('a task that waits for a person', () => {
  test('lets other accounts go on, and gets the input slot back only in turn', async () => {
    const { scene, queue, context, adapters, steps, status } = await setUp()
    const waiting = await scene.addTask({ id: 'a' })
    const sameAccount = await scene.addTask({ id: 'b' })
    const other = await scene.addTask({ id: 'c', platformKey: 'csdn' })
    let verify = () => {}
    adapters.zhihu.script = async (execution) => {
      execution.onStage('verification')
      await new Promise<void>((resolve) => (verify = resolve))
      return adapters.zhihu.publish(execution)
    }
    let meanwhile = {}
    adapters.csdn.script = async (execution) => {
      verify()
      meanwhile = { ...queue.health(OWNER), phase: (await status()).waitingTasks[0]?.phase }
      steps.take('csdn types')
      return adapters.csdn.publish(execution)
    }
    await queue.start(context, AUTOMATIC)
    await queue.tick(OWNER)
    expect(await status()).toMatchObject({
      busy: false,
      waitingTasks: [{ taskId: 'a', waitingExternal: true }],
    })
    expect(queue.busy()).toBe(true)

    await queue.tick(OWNER)
    expect(meanwhile).toMatchObject({ activeTaskId: 'c', waitingCount: 1, phase: 'preparing' })
    await expect.poll(() => queue.busy()).toBe(false)
    expect(steps.taken.filter((step) => ['csdn types', 'fill', 'click'].includes(step))).toEqual([
      'csdn types',
      'fill',
      'click',
      'fill',
      'click',
    ])
    expect([waiting, sameAccount, other].map((task) => task.status)).toEqual([
      'published',
      'queued',
      'published',
    ])
  })

  test('is ended by a stop, which leaves its window to the user', async () => {
    const { scene, queue, context, manager, adapters, preferences } = await setUp()
    const task = await scene.addTask()
    let letGo = () => {}
    const released = new Promise<void>((resolve) => (letGo = resolve))
    adapters.zhihu.script = async (execution) => {
      execution.onStage('login')
      return untilStopped(execution).finally(() => released)
    }
    await queue.start(context, AUTOMATIC)
    await queue.tick(OWNER)

    expect(await queue.stop(context)).toMatchObject({ enabled: false, stopping: true })
    expect(savedFile({ preferences })).toEqual({ version: 2, enabled: false, ...AUTOMATIC })
    await expect(queue.start(context)).rejects.toEqual(refusal('QUEUE_STOPPING'))
    letGo()
    await expect.poll(() => queue.busy()).toBe(false)
    expect(task.status).toBe('failed')
    expect(await manager.status(context, task.id)).toMatchObject({
      phase: 'stopped',
      canFocus: true,
    })
  })
})

test('each account posts once in a slot, by the clock of Beijing and across a restart', async () => {
  const { scene, queue, context } = await setUp()
  const tasks = [await scene.addTask({ platformKey: 'csdn' })]
  for (let count = 0; count < 4; count += 1) tasks.push(await scene.addTask())
  await queue.start(context, SCHEDULED)
  const publishedAt = async (beijingTime: string) => {
    scene.advance(Date.parse(`2026-03-${beijingTime}+08:00`) - scene.now())
    const host = startQueueHost(scene)
    // As the service starts it: that doesn't lift the limits.
    await host.queue.start(host.context, AUTOMATIC)
    for (let turn = 0; turn < 3; turn += 1) await host.tick()
    const { dailyScheduleMessage } = await host.status()
    expect(dailyScheduleMessage).toContain('每账号每时段最多1篇')
    return tasks.filter(({ status }) => status === 'published').length
  }
  expect(await publishedAt('04T19:00')).toBe(0)
  expect(await publishedAt('05T19:00')).toBe(2)
  expect(await publishedAt('05T23:59')).toBe(2)
  expect(await publishedAt('06T07:59')).toBe(2)
  expect(await publishedAt('06T08:00')).toBe(3)
  expect(await publishedAt('06T12:00')).toBe(4)
})

test('a job whose slot ends while it writes submits nothing', async () => {
  const { scene, queue, context, adapters, steps, tick, status } = await setUp()
  const task = await scene.addTask()
  await queue.start(context, SCHEDULED)
  scene.advance(25 * HOUR_MS - 1000)
  adapters.zhihu.script = (execution) => {
    scene.advance(2000)
    return adapters.zhihu.publish(execution)
  }
  await tick()
  expect([task.status, steps.count('click')]).toEqual(['failed', 0])
  expect((await status()).error).toContain('当前发布时段已结束')
})

describe('starting', () => {
  test('without options it reviews; once it runs, other options change nothing', async () => {
    const { queue, context, preferences } = await setUp()
    await queue.start(context)
    expect(await queue.start(context, AUTOMATIC)).toMatchObject({ enabled: true, mode: 'review' })
    expect(savedFile({ preferences })).toEqual({ version: 1, enabled: true })
  })

  test('a new schedule begins tomorrow; the saved one stays until it is ended', async () => {
    const { scene, queue, context } = await setUp()
    for (const startDate of ['2026-03-04', '2027-03-05']) {
      const start = queue.start(context, { ...AUTOMATIC, dailySchedule: { startDate } })
      await expect(start).rejects.toThrow('须从明天起生效')
    }
    await queue.start(context, SCHEDULED)
    scene.advance(72 * HOUR_MS)
    for (const options of [undefined, AUTOMATIC, SCHEDULED]) {
      await queue.stop(context)
      expect(await queue.start(context, options)).toMatchObject({ enabled: true, ...SCHEDULED })
    }
    await queue.stop(context)
    const unlimited = { ...AUTOMATIC, dailySchedule: null }
    expect(await queue.start(context, unlimited)).toMatchObject(unlimited)
  })

  test.each([
    ['is saved', 'preferences', 'write'],
    ['checks its schedule', 'dailyLimits', 'read'],
  ] as const)('a stop that comes while the start %s wins', async (_when, service, step) => {
    const host = await setUp()
    const { queue, context } = host
    const target = host[service] as unknown as Record<string, (...args: unknown[]) => unknown>
    const original = target[step]!.bind(target)
    vi.spyOn(target, step).mockImplementationOnce(async (...args) => {
      const working = original(...args)
      await queue.stop(context)
      return working
    })
    expect(await queue.start(context, SCHEDULED)).toMatchObject({ enabled: false })
    expect(savedFile(host)).toMatchObject({ enabled: false })
  })

  test('a remote command that ends while it is saved takes the opt-in back', async () => {
    const { queue, context, preferences, status } = await setUp()
    const assertAllowed = vi.fn<() => void>().mockReturnValueOnce(undefined)
    assertAllowed.mockImplementation(() => publishFail('SESSION_CHANGED', '远程指令已过期'))
    const start = queue.start(context, AUTOMATIC, assertAllowed)
    await expect(start).rejects.toEqual(refusal('SESSION_CHANGED'))
    expect(await status()).toMatchObject({ enabled: false })
    expect(savedFile({ preferences })).toMatchObject({ enabled: false })
  })
})

test('a user who must confirm posts gets a review, whatever the queue was started with', async () => {
  const { scene, queue, context, preferences, record, tick } = await setUp()
  const task = await scene.addTask()
  await queue.start(context, AUTOMATIC)
  scene.service.store.accounts.get(OWNER)!.manualPublishConfirm = true
  await tick()
  expect(await record(task.id)).toMatchObject({ automatic: false })
  expect(queue.health(OWNER)).toMatchObject({ mode: 'review' })
  expect(savedFile({ preferences })).toMatchObject({ mode: 'automatic' })
})

test('one login holds the queue at a time', async () => {
  const { queue, context, login } = await setUp()
  await queue.start(context)
  const next = login()
  await expect(queue.status(next)).rejects.toThrow('本机队列已由另一个窗口接管')
  queue.detach(context.scopeId)
  expect(queue.health(OWNER)).toBeUndefined()
  expect(await queue.status(next)).toMatchObject({ enabled: true })
})

test('an update leaves the queue off with its settings, even while those are being read', async () => {
  const { scene, queue, context } = await setUp()
  await queue.start(context, SCHEDULED)
  const host = startQueueHost(scene)
  const first = host.status().catch((error: unknown) => error)
  await host.queue.pauseForUpdate()
  expect(await first).toEqual(refusal('UPDATE_INSTALLING'))
  expect(savedFile(host)).toEqual({ version: 3, enabled: false, ...SCHEDULED })
  host.queue.releaseUpdate()
  expect(await host.status()).toMatchObject({ enabled: false, ...SCHEDULED })
})

describe('a single automatic task', () => {
  test('never overlaps the queue or its commands', async () => {
    const { queue, context } = await setUp()
    const single = (execute = async () => {}) => queue.runSingleTask(context, 'task', execute)
    const starting = queue.start(context)
    await expect(single()).rejects.toEqual(refusal('QUEUE_COMMAND_BUSY'))
    await starting
    await expect(single()).rejects.toEqual(refusal('QUEUE_ACTIVE'))
    await queue.stop(context)
    await single(async () => {
      await expect(queue.start(context)).rejects.toEqual(refusal('SINGLE_TASK_IN_PROGRESS'))
      expect(queue.busy()).toBe(true)
    })
    expect(queue.busy()).toBe(false)
  })

  test('that waits for a person holds up neither the next one nor the queue', async () => {
    const { scene, queue, context, manager, adapters } = await setUp()
    let verify = () => {}
    adapters.zhihu.script = async (execution) => {
      execution.onStage('verification')
      await new Promise<void>((resolve) => (verify = resolve))
      return adapters.zhihu.publish(execution)
    }
    const begin = async (platformKey: PlatformKey) => {
      const { id } = await scene.addTask({ platformKey })
      await manager.prepare(context, id)
      return queue.runSingleTask(context, id, (guarded) =>
        manager.approve(guarded, id, { automatic: true }),
      )
    }
    const waiting = begin('zhihu')
    await expect.poll(() => queue.health(OWNER)).toMatchObject({ busy: false })
    expect(await begin('csdn')).toMatchObject({ phase: 'done' })
    expect(await queue.start(context, AUTOMATIC)).toMatchObject({ enabled: true })
    expect(queue.busy()).toBe(true)
    verify()
    expect(await waiting).toMatchObject({ phase: 'done' })
  })

  test('takes a daily slot like any other', async () => {
    const { scene, queue, context, manager } = await setUp()
    await queue.start(context, SCHEDULED)
    await queue.stop(context)
    scene.advance(24 * HOUR_MS)
    const publish = async () => {
      const { id } = await scene.addTask()
      await manager.prepare(context, id)
      return queue.runSingleTask(context, id, (guarded) =>
        manager.approve(guarded, id, { automatic: true }),
      )
    }
    expect(await publish()).toMatchObject({ phase: 'done' })
    await expect(publish()).rejects.toEqual(refusal('DAILY_PUBLISH_LIMIT'))
  })

  test('is refused while nobody knows whether limits were set', async () => {
    const { queue, context, preferences, status } = await setUp()
    mkdirSync(dirname(preferences.file(OWNER)))
    writeFileSync(preferences.file(OWNER), '{')
    const single = () => queue.runSingleTask(context, 'task', async () => 'ran')
    expect((await status()).error).toContain('本机队列设置无法读取')
    await expect(single()).rejects.toEqual(refusal('QUEUE_SETTINGS_UNREADABLE'))
    await queue.stop(context)
    expect(await single()).toBe('ran')
  })
})
