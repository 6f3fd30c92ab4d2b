import { expect, test } from 'vitest'
import type { PlanConfig, PlanView } from '#bridge/publishing-plans.ts'
import { projectPlanOccurrences } from './plan-occurrences.ts'

/** In March 2026, whose 9th is a Monday. */
const atNine = (day: number) => new Date(Date.UTC(2026, 2, day, 1)).toISOString()
const WEDNESDAY_NOON = Date.parse('2026-03-11T12:00+08:00')

function forecast(state: Partial<PlanView>, config: Partial<PlanConfig>): string[] {
  const plan = {
    id: 'plan',
    enabled: true,
    state: 'enabled',
    rounds: 0,
    nextAt: atNine(12),
    members: [{}],
    config: { everyDays: 1, maxRounds: 30, endsAt: atNine(31), ...config },
    ...state,
  }
  return projectPlanOccurrences([plan as PlanView], '2026-03-09', '2026-03-15', WEDNESDAY_NOON).map(
    ({ day, overdue }) => day.slice(8) + (overdue ? ' overdue' : ''),
  )
}

test.each<[string, Partial<PlanView>, Partial<PlanConfig>, string[]]>([
  ['that has missed rounds keeps its rhythm', { nextAt: atNine(7) }, { everyDays: 3 }, ['13']],
  ['that was due this morning', { nextAt: atNine(11) }, { everyDays: 4 }, ['11 overdue', '15']],
  ['with one round left', { rounds: 29 }, {}, ['12']],
  ['that ends this week', {}, { endsAt: atNine(14) }, ['12', '13']],
  ['whose last round is unconfirmed', { hasPending: true }, {}, []],
  ['that is paused', { enabled: false }, {}, []],
])('a plan %s', (_case, state, config, days) => {
  expect(forecast(state, config)).toEqual(days)
})

test('a plan without a rhythm is refused', () => {
  expect(() => forecast({}, { everyDays: 0 })).toThrow('本机周期计划格式无法核对')
})
