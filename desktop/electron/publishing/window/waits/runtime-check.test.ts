import { expect, test, vi } from 'vitest'
import {
  BUILTIN_PUBLISHING_RUNTIME,
  validatePublishingRuntime,
} from '../../scripts/runtime-policy.ts'
import type { PageState } from '../reads/page-state.ts'
import { createPublishingRuntime, type PublishingRuntimeOptions } from './runtime-check.ts'

const START = 1_800_000_000_000

function runtimeAt(state: PageState, options: Partial<PublishingRuntimeOptions> = {}) {
  const page = { state, now: START }
  const runtime = createPublishingRuntime({
    policy: undefined,
    observe: async () => page.state,
    context: { isAuthorized: () => true },
    signal: new AbortController().signal,
    errorPrefix: 'ZH',
    now: () => page.now,
    pause: async (durationMs) => void (page.now += durationMs),
    ...options,
  })
  const outcome = () =>
    runtime.check().then(
      () => 'goes on',
      (error: { code: string }) => error.code,
    )
  return { runtime, page, outcome }
}

test.each([
  { extra: 1 },
  { pollMs: undefined },
  { schema: 2 },
  { pollMs: 249 },
  { pollMs: 2001 },
  { verificationWaitMs: 600_001 },
  { resultWaitMs: 1000.5 },
  { verification: 'solve' },
  { pendingReview: 'continue' },
])('a pack cannot have the policy %o', (change) => {
  expect(() => validatePublishingRuntime({ ...BUILTIN_PUBLISHING_RUNTIME, ...change })).toThrow(
    '发布异常处理规则无效',
  )
})

test('a window without a task is never looked at', async () => {
  expect(await runtimeAt({ state: 'login' }, { context: undefined }).outcome()).toBe('goes on')
})

test('a read-only window, which has no callbacks, gives a login page its time and then fails', async () => {
  const { page, outcome } = runtimeAt({ state: 'login' }, { context: { title: '标题' } })
  expect([await outcome(), page.now - START]).toEqual(['ZH_VERIFICATION_REQUIRED', 300_000])
})

test('an execution waits for a person beyond that time', async () => {
  const { page, outcome } = runtimeAt(
    {},
    {
      context: { beforeCommand: () => {} },
      observe: async (): Promise<PageState> =>
        page.now < START + 900_000 ? { state: 'admin-scan' } : {},
    },
  )
  expect(await outcome()).toBe('goes on')
})

test('a pack may hand a verification over at once; the task is not left waiting', async () => {
  const onVerification = vi.fn()
  const { outcome } = runtimeAt(
    { state: 'verification' },
    {
      policy: { ...BUILTIN_PUBLISHING_RUNTIME, verification: 'handoff' },
      context: { onVerification, beforeCommand: () => {} },
    },
  )
  expect([await outcome(), onVerification.mock.calls]).toEqual([
    'ZH_VERIFICATION_REQUIRED',
    [[true], [false]],
  ])
})

const ROW: PageState = {
  state: 'pending-review',
  evidence: 'matching-management-row',
  titleMatched: true,
  submittedAt: START,
}

test.each<[string, PageState, Partial<PublishingRuntimeOptions>, string]>([
  ['two minutes older than the click', { submittedAt: START - 120_000 }, {}, 'ZH_REVIEW_PENDING'],
  ['older than that', { submittedAt: START - 121_000 }, {}, 'goes on'],
  ['from the future', { submittedAt: START + 61_000 }, {}, 'goes on'],
  ['of another title', { titleMatched: undefined }, {}, 'goes on'],
  ['rejected', { state: 'review-rejected' }, {}, 'ZH_PLATFORM_REVIEW_REJECTED'],
  ['seen before the submit boundary', {}, { context: { isAuthorized: () => false } }, 'goes on'],
  ['that the platform follows', {}, { followPendingReview: true }, 'goes on'],
])('a row %s', async (_what, change, options, expected) => {
  const { runtime, outcome } = runtimeAt({ ...ROW, ...change }, options)
  expect(await outcome()).toBe('goes on')
  runtime.submitted()
  expect(await outcome()).toBe(expected)
})

test('a published row leaves the adapter half a minute to find its link', async () => {
  const { page, outcome } = runtimeAt({ ...ROW, state: 'published-record', intent: true })
  expect(await outcome()).toBe('goes on')
  page.now += 30_000
  expect(await outcome()).toBe('ZH_RESULT_LINK_PENDING')
})
