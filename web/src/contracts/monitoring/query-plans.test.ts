/*
 * Pins down both directions of a query plan: loose replies read into plans and totals, and the
 * form's values checked and turned into a request. The expected texts and sums are written out, so
 * a changed limit or wording shows up here. Times are either handed in or built in local time,
 * which keeps the results the same on any day and in any zone.
 */
import { expect, test } from 'vitest'
import {
  buildQueryPlanRequest,
  checkQueryPlanFirstRun,
  checkQueryPlanRuns,
} from './query-plan-form.ts'
import { parseQueryPlan, parseQueryPlanList } from './query-plans.ts'

/**
 * Already has the shape that the parser returns, so one object serves as input and as expected
 * result.
 */
const plan = {
  id: 'p1',
  scheduleId: 's1',
  taskId: 'm1',
  name: '每周',
  questionIds: ['q1', 'q2'],
  questionCount: 2,
  engines: ['doubao'],
  intervalDays: 7,
  totalRuns: 4,
  runsCompleted: 1,
  firstRunAt: '2026-03-01T01:00:00.000Z',
  nextRunAt: '',
  time: '09:00',
  timeZone: 'Asia/Shanghai',
  unitCost: 3,
  totalCharged: 6.5,
  pricePaused: false,
  status: 'paused',
  version: 5,
  createdAt: '2026-03-01',
}

test('a plan comes through whole, and one without members has their defaults', () => {
  expect(parseQueryPlan(plan)).toStrictEqual(plan)
  // `chargedTotal` stands in for a missing `totalCharged`, an empty `pricePause` object is enough
  // to pause, and 4.9 runs are cut to 4.
  expect(
    parseQueryPlan({
      id: 'p1',
      questionIds: ['q1'],
      chargedTotal: 2,
      pricePause: {},
      totalRuns: 4.9,
    }),
  ).toMatchObject({
    questionCount: 1,
    totalCharged: 2,
    pricePaused: true,
    totalRuns: 4,
    status: 'active',
    version: 1,
  })
  expect(parseQueryPlan({ name: '每周' })).toBeNull()
})

test('the totals are the service\u2019s, or what the plans add up to', () => {
  // Both plans ask q2, so four ids make three questions. The runs are those completed, 1 + 1, not
  // the 4 + 4 planned. A null charge adds 0, and `{}` drops out for want of an id.
  const plans = [plan, { ...plan, id: 'p2', questionIds: ['q2', 'q3'], totalCharged: null }, {}]
  const sums = { planCount: 2, uniqueQuestionCount: 3, totalRuns: 2, totalCharged: 6.5 }
  expect(parseQueryPlanList(plans)).toMatchObject({
    plans: [{ id: 'p1' }, { id: 'p2' }],
    aggregate: sums,
  })
  // Each total falls back on its own: the two given ones win, with 12.9 cut to 12, and the other
  // two stay the sums.
  expect(
    parseQueryPlanList({ plans, totals: { totalSpent: 12.9, totalPlans: 7 } }).aggregate,
  ).toEqual({
    ...sums,
    planCount: 7,
    totalCharged: 12,
  })
})

// 7 × 52 = 364 still fits into the year; one run more doesn't.
test.each([
  [7, 52, ''],
  [7, 53, '间隔 × 次数 = 371，超过 365 上限'],
  [0, 1, '查询间隔需为 1～365 天'],
  [1, 1.5, '查询次数至少为 1 次'],
])('a run every %d days, %d times: "%s"', (interval, runs, message) => {
  expect(checkQueryPlanRuns(interval, runs)).toBe(message)
})

// Against 01:00:00, 59 seconds late is tolerated and 61 are not; exactly 30 days ahead passes, one
// second more fails.
test.each([
  ['', '请选择首次执行时间'],
  ['2026-03-01T00:59:01Z', ''],
  ['2026-03-01T00:58:59Z', '首次执行时间不能是过去'],
  ['2026-03-31T01:00:00Z', ''],
  ['2026-03-31T01:00:01Z', '首次执行时间最晚为 30 天后'],
])('a first run at "%s": "%s"', (value, message) => {
  expect(checkQueryPlanFirstRun(value, Date.parse('2026-03-01T01:00:00Z'))).toBe(message)
})

test('the service gets the first run as an instant, whatever the clock of this computer', () => {
  const request = {
    taskId: 'm1',
    name: ' 每周 ',
    questionIds: ['q1'],
    engines: ['doubao'],
    time: '09:00',
    timeZone: 'Asia/Shanghai',
    intervalDays: 7,
    totalRuns: 4,
    firstRunAt: '2026-03-01T09:00',
    expectedUnitCost: 3,
  }
  // A time without a zone is read as local, so the expected instant is built from local parts too;
  // month 2 is March.
  expect(buildQueryPlanRequest(request)).toStrictEqual({
    ...request,
    name: '每周',
    firstRunAt: new Date(2026, 2, 1, 9).toISOString(),
  })
})
