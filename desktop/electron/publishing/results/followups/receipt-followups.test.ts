import { writeFile } from 'node:fs/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { publishFail } from '../../publishing-error.ts'
import { jobOf, OWNER, POST_URL, publishingScene, receiptOf, untilStopped } from '../../testing.ts'
import type { ResultRules } from '../../manager/manager-contract.ts'
import { resultRules } from '../result-rules.ts'
import { listedPlatform } from '../testing.ts'
import { PublishingReceiptFollowups } from './receipt-followups.ts'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS

/** The real manager, with a post that a job of the queue has lost sight of after its click. */
async function afterLostPost() {
  const scene = await publishingScene()
  const recheckResult = vi.fn<ResultRules['recheckResult']>()
  recheckResult.mockResolvedValue({ pending: true, state: 'pending-review' })
  const noCheckpoints = { create: () => null, read: () => null }
  const results = { ...resultRules({ zhihu: listedPlatform() }, noCheckpoints), recheckResult }
  const host = scene.startHost({ results })
  const { manager, journal, context, adapter } = host
  adapter.script = async ({ beforeSubmit }) => {
    await beforeSubmit()
    return publishFail('ZH_PUBLICATION_UNCONFIRMED', '未确认')
  }
  async function lose() {
    const task = await scene.addTask()
    const job = jobOf(context)
    await manager.prepare(job, task.id)
    await manager.approve(job, task.id).catch(() => {})
    await manager.close(job, task.id)
    return task
  }
  const task = await lose()

  const startAllowed = vi.fn(() => true)
  const followups = new PublishingReceiptFollowups({
    manager,
    journal,
    results,
    now: scene.now,
    pollMs: 2,
    startAllowed,
  })
  manager.addVerifier(followups)
  manager.attach(context)

  const followup = async () => (await host.record(task.id))!.receiptFollowup!
  /** Moves the time, lets a whole round pass and its looks end. Answers how many there were. */
  async function looksAfter(durationMs: number): Promise<number> {
    const before = recheckResult.mock.calls.length
    scene.advance(durationMs)
    const rounds = vi.spyOn(journal, 'queueReadScope')
    await vi.waitFor(() => expect(rounds.mock.calls.length).toBeGreaterThan(1), { interval: 2 })
    rounds.mockRestore()
    await vi.waitFor(() => expect(manager.isRechecking(OWNER, task.id)).toBe(false), {
      interval: 2,
    })
    return recheckResult.mock.calls.length - before
  }
  return { ...scene, ...host, task, lose, startAllowed, recheckResult, followup, looksAfter }
}

test('a pending post is looked for ever more rarely, and after seven days no more', async () => {
  const { looksAfter, followup, steps } = await afterLostPost()
  const waitsAndLooks = [
    [29_000, 0],
    [1000, 1],
    [MINUTE_MS - 1, 0],
    [1, 1],
    [45 * MINUTE_MS, 1],
    [5 * MINUTE_MS - 1, 0],
    [1, 1],
    [7 * 60 * MINUTE_MS, 1],
    [30 * MINUTE_MS - 1, 0],
    [1, 1],
    [6 * DAY_MS, 1],
    [DAY_MS, 0],
  ] as const
  for (const [waitMs, looks] of waitsAndLooks) {
    expect(await looksAfter(waitMs), `after ${waitMs} ms`).toBe(looks)
  }
  expect((await followup()).state).toBe('expired')
  expect([steps.count('send claim'), steps.count('send submit')]).toEqual([1, 1])
})

test('no look begins while an update waits', async () => {
  const { looksAfter, advance, startAllowed, recheckResult } = await afterLostPost()
  startAllowed.mockClear().mockReturnValue(false)
  advance(MINUTE_MS)
  await vi.waitFor(() => expect(startAllowed.mock.calls.length).toBeGreaterThan(20))
  expect(recheckResult).not.toHaveBeenCalled()
  startAllowed.mockReturnValue(true)
  expect(await looksAfter(0)).toBe(1)
})

test('a rejected post is looked for again only once its user says that it is under review', async () => {
  const { looksAfter, followup, recheckResult, task, now } = await afterLostPost()
  recheckResult.mockImplementation(async () => publishFail('ZH_RECHECK_REJECTED', '未通过'))
  expect([await looksAfter(MINUTE_MS), await looksAfter(DAY_MS)]).toEqual([1, 0])
  expect([(await followup()).state, task.status]).toEqual(['paused', 'uncertain'])

  const updatedAt = new Date(now()).toISOString()
  const manualResult = { result: 'reviewing', confirmedBy: OWNER, confirmedAt: updatedAt } as const
  Object.assign(task, { updatedAt, manualResult })
  expect([await looksAfter(MINUTE_MS), await looksAfter(DAY_MS)]).toEqual([1, 0])
})

test('a settled record is read again only once it changes', async () => {
  const { looksAfter, followup, recheckResult, journal, record, task } = await afterLostPost()
  recheckResult.mockImplementation(async () => publishFail('ZH_RECHECK_REJECTED', '未通过'))
  await looksAfter(MINUTE_MS)
  await looksAfter(0)
  const read = vi.spyOn(journal, 'read')
  expect([await looksAfter(DAY_MS), read.mock.calls.length]).toEqual([0, 0])

  const receiptFollowup = { ...(await followup()), state: 'waiting' as const }
  await journal.write(OWNER, task.id, { ...(await record(task.id))!, receiptFollowup })
  expect(await looksAfter(0)).toBe(1)
})

test('a refused look is asked for again, also where no follow-up names its time', async () => {
  const { addTask, startHost } = await publishingScene()
  const { journal, context } = startHost()
  const { id: taskId } = await addTask({ status: 'uncertain' })
  const record = { deviceId: 'device', requestId: 'request', updatedAt: '' }
  await journal.write(OWNER, taskId, { ...record, phase: 'uncertain' })
  const beginRecheck = vi.fn(async () => true)
  beginRecheck.mockRejectedValueOnce(new Error('three others are being looked at'))
  const followups = new PublishingReceiptFollowups({
    manager: {
      updateBlocked: false,
      hasActive: () => false,
      accountBusy: () => false,
      save: vi.fn(),
      beginRecheck,
    },
    journal,
    results: { canFollowReceipt: () => true },
    startAllowed: () => true,
    pollMs: 2,
  })
  onTestFinished(() => followups.dispose())
  followups.attach(context)
  await vi.waitFor(() => expect(beginRecheck.mock.calls.length).toBeGreaterThan(1))
})

test('a receipt whose answer was lost is settled without another look', async () => {
  const { looksAfter, followup, recheckResult, task, service } = await afterLostPost()
  recheckResult.mockImplementation(async ({ record }) => receiptOf(record.claim!))
  service.faults.add('POST /api/*/complete', { kind: 'reply-lost' })
  expect([await looksAfter(MINUTE_MS), await looksAfter(MINUTE_MS)]).toEqual([1, 0])
  expect([(await followup()).state, task.publishedUrl]).toEqual(['done', POST_URL])
})

test('the eight hours of an earlier version are extended, and the post looked for', async () => {
  const { looksAfter, followup, journal, record, task } = await afterLostPost()
  const armed = await followup()
  const expiresAt = new Date(Date.parse(armed.startedAt) + DAY_MS / 3).toISOString()
  const receiptFollowup = { ...armed, state: 'expired' as const, expiresAt }
  await journal.write(OWNER, task.id, { ...(await record(task.id))!, receiptFollowup })
  expect(await looksAfter(2 * DAY_MS)).toBe(1)
  expect(await followup()).toMatchObject({ state: 'waiting', expiresAt: armed.expiresAt })
})

test('a look waits while its account is publishing, and for an archived task there is none', async () => {
  const { looksAfter, manager, context, adapter, addTask, task } = await afterLostPost()
  const other = await addTask()
  adapter.script = untilStopped
  await manager.prepare(context, other.id)
  const running = manager.approve(context, other.id).catch(() => {})
  await vi.waitFor(() => expect(manager.accountBusy(OWNER, task.accountId)).toBe(true))
  expect(await looksAfter(MINUTE_MS)).toBe(0)

  task.archivedAt = task.updatedAt
  await manager.close(context, other.id)
  await running
  expect(await looksAfter(0)).toBe(0)
  task.archivedAt = undefined
  expect(await looksAfter(0)).toBe(1)
})

test('neither a failed scan nor an unreadable record keeps the others from their look', async () => {
  const { looksAfter, lose, advance, journal, service, task, recheckResult } = await afterLostPost()
  const broken = await lose()
  broken.createdAt = '2099-01-01T00:00:00.000Z'
  await writeFile(journal.file(OWNER, broken.id), 'damaged')
  service.faults.add('GET /api/desktop/publish-tasks', { kind: 'request-lost' })
  advance(MINUTE_MS)
  await looksAfter(0)
  await vi.waitFor(() => expect(recheckResult).toHaveBeenCalledOnce())
  expect(recheckResult.mock.calls[0]?.[0].task.id).toBe(task.id)
})
