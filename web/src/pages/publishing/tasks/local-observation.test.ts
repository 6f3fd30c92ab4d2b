import { expect, test } from 'vitest'
import type { PlatformObservation, PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import type { ArticleTaskRow } from '../data/list-indexes.ts'
import { ACCOUNT, onDay, taskRow } from '../data/testing.ts'
import { localObservationOverlay } from './local-observation.ts'

const NOW = Date.parse(onDay(3))
const OBSERVED = '已提交 · 待审核'
const OWN = '发布结果待确认'

const secondsAgo = (seconds: number) => ({
  observedAt: new Date(NOW - seconds * 1000).toISOString(),
})

test.each<[string, Partial<PlatformObservation>, Partial<ArticleTaskRow>, string]>([
  ['ten minutes old', secondsAgo(600), {}, OBSERVED],
  ['older', secondsAgo(601), {}, `上次核验：${OBSERVED}`],
  ['from the future', secondsAgo(-1), {}, OWN],
  ['of an earlier attempt', {}, { attempt: 2 }, OWN],
  ['of a task that has changed', {}, { updatedAt: onDay(3) }, OWN],
  ['of another account', { platformAccountId: 'other' }, {}, OWN],
  ['of an account that is gone', {}, { accountId: 'former' }, OWN],
  ['of a task that is out', {}, { status: 'published' }, '已发布'],
])('an observation %s', (_case, seen, state, label) => {
  const platformObservation = {
    state: 'pending-review',
    attempt: 1,
    taskUpdatedAt: taskRow().updatedAt,
    platformAccountId: ACCOUNT.id,
    ...secondsAgo(0),
    ...seen,
  }
  const snapshot = { taskId: 'task', platformKey: 'zhihu', platformObservation }
  expect(
    localObservationOverlay(taskRow(state), [ACCOUNT], snapshot as PublishingTaskSnapshot, NOW),
  ).toMatchObject({ label })
})
