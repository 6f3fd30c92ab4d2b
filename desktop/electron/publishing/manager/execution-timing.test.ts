import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PublishingExecutionSlot } from './execution-slot.ts'
import { createPublishingDeadline } from './publishing-deadline.ts'

const MINUTE_MS = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the slot goes round in the order of asking, past those who have given up', async () => {
  const slot = new PublishingExecutionSlot()
  const impatient = new AbortController()
  const events: string[] = []
  for (const key of ['a', 'gone', 'c', 'b', 'c', 'a']) {
    slot.acquire(key, key === 'gone' ? impatient.signal : new AbortController().signal).then(
      () => events.push(key),
      () => events.push(`${key} refused`),
    )
  }
  const next = async (act: () => void) => {
    act()
    await vi.advanceTimersByTimeAsync(0)
    return events.splice(0)
  }
  expect(await next(() => slot.release('b'))).toEqual(['a', 'a'])
  expect(await next(() => impatient.abort())).toEqual(['gone refused'])
  expect(await next(() => slot.release('a'))).toEqual(['c', 'c'])
  expect(await next(() => slot.release('c'))).toEqual(['b'])
})

test('a deadline counts no time while any reason pauses it', () => {
  const deadline = createPublishingDeadline(undefined, 20 * MINUTE_MS)
  const start = deadline.now()
  vi.advanceTimersByTime(10 * MINUTE_MS)
  deadline.pause('external', true)
  deadline.pause('input-slot', true)
  deadline.pause('external', false)
  vi.advanceTimersByTime(180 * MINUTE_MS)
  deadline.pause('input-slot', false)
  expect(deadline.now() - start).toBe(10 * MINUTE_MS)
  vi.advanceTimersByTime(10 * MINUTE_MS - 1)
  expect(deadline.signal.aborted).toBe(false)
  vi.advanceTimersByTime(1)
  expect(deadline.signal.reason).toMatchObject({ name: 'TimeoutError' })
})

test('a deadline that stays paused ends eight hours after its budget', () => {
  const { signal } = createPublishingDeadline(undefined, 20 * MINUTE_MS, {
    registerDeadline: (deadline) => deadline.pause('external', true),
  })
  vi.advanceTimersByTime(500 * MINUTE_MS - 1)
  expect(signal.aborted).toBe(false)
  vi.advanceTimersByTime(1)
  expect(signal.aborted).toBe(true)
})

test("the caller's stop passes through a deadline and leaves no timer", () => {
  const caller = new AbortController()
  const { signal } = createPublishingDeadline(caller.signal, MINUTE_MS)
  caller.abort('stopped')
  expect([signal.reason, vi.getTimerCount()]).toEqual(['stopped', 0])
})
