import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ActivityWatchdog, type ActivityWatchdogOptions } from './activity-watchdog.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

function watch(options: Partial<ActivityWatchdogOptions> = {}) {
  const stalls: unknown[] = []
  const watchdog = new ActivityWatchdog({
    report: ({ stalledMs }) => {
      stalls.push(stalledMs)
      throw new Error('the report fails')
    },
    ...options,
  })
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
  return { watchdog, stalls, pass }
}

test('a standstill is told once, and another one after new progress', async () => {
  let imageCount = 300 // no count that can be believed
  const { watchdog, stalls, pass } = watch({ collect: () => ({ imageCount }) })
  await pass(29)
  expect(stalls).toEqual([])
  await pass(60)
  expect(stalls).toEqual([30_000])
  imageCount = 4
  await pass(40)
  expect(stalls).toEqual([30_000, 30_000])
  watchdog.advance('images', 50)
  await pass(31)
  expect(stalls).toHaveLength(3)
  watchdog.advance('images', 50)
  await pass(60)
  expect(stalls).toHaveLength(3)
})

test('waiting for a person is no standstill, and the clock starts anew afterwards', async () => {
  const { watchdog, stalls, pass } = watch({
    thresholdMs: (stage) => (stage === 'verification' ? Infinity : 60_000),
  })
  watchdog.advance('verification', 0)
  await pass(600)
  watchdog.advance('writing', 0)
  await pass(59)
  expect(stalls).toEqual([])
  await pass(6)
  expect(stalls).toEqual([60_000])
})

test.each<[string, () => Partial<ActivityWatchdogOptions>]>([
  ['was given up before', () => ({ signal: AbortSignal.abort() })],
  [
    'concerns nobody any more',
    () => ({
      assertCurrent: () => {
        throw new Error('signed out')
      },
    }),
  ],
])('nothing is told of work that %s', async (_why, options) => {
  const { stalls, pass } = watch(options())
  await pass(60)
  expect(stalls).toEqual([])
  expect(vi.getTimerCount()).toBe(0)
})
