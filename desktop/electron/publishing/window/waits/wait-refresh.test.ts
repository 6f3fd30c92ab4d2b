import { expect, test, vi } from 'vitest'
import { WaitRefresh, type AwaitedState } from './wait-refresh.ts'

const LIST = 'https://mp.sohu.com/list'
const SUBMISSIONS = 'https://mp.toutiao.com/profile_v4/graphic/articles'
const EDITOR = 'https://mp.dayu.com/dashboard/article/write'
const ROW = {
  state: 'pending-review',
  evidence: 'matching-management-row',
  titleMatched: true,
  submittedAt: 1,
}
const ADMISSION = { state: 'account-action', evidence: 'account-review', refreshable: true }
const SUBMITTED = { state: 'submitted-list', evidence: 'confirmed-submission-intent' }

function waitingAt(href: string) {
  const page = { href, now: 0, safe: vi.fn(async () => true), refresh: vi.fn(async () => {}) }
  const waitRefresh = new WaitRefresh({
    ...page,
    url: () => page.href,
    loading: () => false,
    signal: new AbortController().signal,
    definition: {
      isSubmittedList: (address) => address === SUBMISSIONS,
      isReloadable: (address) => address === EDITOR,
    },
    now: () => page.now,
  })
  const checkAt = (seconds: number, awaited: AwaitedState = ROW) => {
    page.now = seconds * 1000
    return waitRefresh.check(awaited)
  }
  return { page, checkAt, waitRefresh }
}

test.each([
  [true, LIST, ROW],
  [false, LIST, { ...ROW, titleMatched: false }],
  [false, 'https://mp.sohu.com/list?from=Draft', ROW],
  [true, EDITOR, ROW],
  [true, EDITOR, ADMISSION],
  [false, `${EDITOR}?id=1`, ADMISSION],
  [false, LIST, ADMISSION],
  [true, SUBMISSIONS, SUBMITTED],
  [false, LIST, SUBMITTED],
])('reloaded after half a minute: %s for %s', async (reloaded, href, awaited) => {
  const { checkAt } = waitingAt(href)
  const checks = [await checkAt(0, awaited), await checkAt(29, awaited), await checkAt(30, awaited)]
  expect(checks).toEqual([false, false, reloaded])
})

test('failed reloads stretch the gap to two minutes, and a good one ends that', async () => {
  const { page, checkAt, waitRefresh } = waitingAt(LIST)
  for (let failures = 0; failures < 3; failures++)
    page.refresh.mockRejectedValueOnce(new Error('down'))
  const reloads: number[] = []
  for (let seconds = 0; seconds <= 360; seconds += 10)
    if (await checkAt(seconds)) reloads.push(seconds)
  expect(reloads).toEqual([30, 90, 210, 330, 360])
  expect(waitRefresh.stats()).toEqual({ waitRefreshAttempts: 5, waitRefreshFailures: 3 })
})

test('a page that is unsafe, or moves on during the test, is left alone; reloads never overlap', async () => {
  const { page, checkAt } = waitingAt(LIST)
  await checkAt(0)
  page.safe.mockResolvedValueOnce(false)
  expect([await checkAt(30), await checkAt(31)]).toEqual([false, false])
  page.safe.mockImplementationOnce(async () => Boolean((page.href = `${LIST}/2`)))
  expect([await checkAt(61), await checkAt(62)]).toEqual([false, false])
  expect(await Promise.all([checkAt(92), checkAt(92)])).toEqual([true, false])
  expect(page.refresh.mock.calls).toEqual([[`${LIST}/2`]])
})
