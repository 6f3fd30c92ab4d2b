import { expect, test } from 'vitest'
import type { PlanTask } from './plan-replies.ts'
import { planLoginFailures } from './publishing-plan-failures.ts'

const member = { id: 'row', platformKey: 'sohu', accountId: 'account', accountName: '' } as const

const unfit = '错（SH_TITLE_INVALID）'

/** One a round, the newest first: a status, or the error text of a failed task. */
test.each([
  ['one code twice', ['错（SH_A1）', '错（填写：SH_A1）'], true],
  ['three failures of any kind', ['错（SH_A1）', '错', '错（SH_B1）'], true],
  ['one lost login', ['published', '错（登录：SH_LOGIN_REQUIRED）'], true],
  ['the service’s words for a lost login', ['请重新登录平台账号'], true],
  ['articles that the platform does not take', [unfit, unfit, 'published'], false],
  ['nothing but such articles', [unfit, unfit], true],
  ['five rounds of such articles', [unfit, unfit, unfit, unfit, unfit, 'published'], true],
  ['failures among such articles', ['错（SH_A1）', unfit, '错（SH_A1）', 'published'], true],
  [
    'days that were full',
    ['错（BL_DAILY_QUOTA_EXCEEDED）', '错（BL_DAILY_QUOTA_EXCEEDED）', 'published'],
    false,
  ],
  ['two codes', ['错（SH_A1）', '错（SH_B1）'], false],
  ['two failures without a code', ['错', '错'], false],
  ['failures that a cancelled task parts', ['错（SH_A1）', 'cancelled', '错（SH_A1）'], false],
  ['the login code of another platform', ['错（WX_LOGIN_REQUIRED）'], false],
])('whether a plan pauses after %s', (_what, outcomes, pauses) => {
  const tasks = outcomes.map((outcome, index): PlanTask => ({
    id: `task-${index}`,
    platformKey: 'sohu',
    accountId: 'account',
    platformAccountId: 'row',
    articleId: `article-${index}`,
    articleUserId: 'source',
    status: /^[a-z]+$/u.test(outcome) ? outcome : 'failed',
    error: outcome,
  }))
  const round = { at: '', requestId: 'request', created: 0, skipped: 0 }
  const history = tasks.map(({ id }) => ({ ...round, taskIds: [id] }))
  const plan = { history, members: [member], sourceUserId: 'source' }
  const { all, review } = planLoginFailures(plan, tasks)
  expect(review !== '').toBe(pauses)
  expect(planLoginFailures({ ...plan, loginFailuresAcknowledged: all }, tasks).review).toBe('')
  expect(planLoginFailures({ ...plan, history: [] }, tasks).all).toEqual([])
})
