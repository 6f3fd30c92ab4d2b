import { expect, test } from 'vitest'
import type { LiveAccount } from '#bridge/publishing-plans.ts'
import { DAY_MS } from '../../core/beijing-time.ts'
import { nextSlot, planConfig } from './publishing-plans-policy.ts'

const NOW = Date.parse('2026-03-02T01:00:00.000Z')
const at = (offsetMs: number) => new Date(NOW + offsetMs).toISOString()
const members = Array.from<LiveAccount>({ length: 11 })
const LIMITS = {
  name: ' 每周 ',
  groupId: 'group',
  firstAt: at(-60_000),
  endsAt: at(365 * DAY_MS),
  everyDays: 90,
  articlesPerRound: 9,
  maxRounds: 365,
  declareAI: false,
}

test('a configuration at its limits passes, tidied', () => {
  expect(planConfig({ ...LIMITS, titleContains: '  ' }, NOW, members)).toEqual({
    ...LIMITS,
    name: '每周',
    titleContains: '',
    sohuDeclaration: '',
  })
})

test.each([
  [{ firstAt: at(-60_001) }, '计划须在未来365天内'],
  [{ endsAt: at(365 * DAY_MS + 1) }, '计划须在未来365天内'],
  [{ firstAt: at(1), endsAt: at(1) }, '计划须在未来365天内'],
  [{ articlesPerRound: 10 }, '每轮不超过100个目标'],
  [{ sohuDeclaration: 'other' }, '计划须在未来365天内'],
  [{ firstAt: '2026-03-02T09:00:00+08:00' }, '请填写有效的北京时间'],
  [{ endsAt: '2026-04-31T00:00:00.000Z' }, '请填写有效的北京时间'],
  [{ name: '两\n行' }, '请填写1～80字的名称'],
])('%o is refused', (changes, message) => {
  expect(() => planConfig({ ...LIMITS, ...changes }, NOW, members)).toThrow(message)
})

test('a round right on its time is followed by the next one, not by itself', () => {
  const config = planConfig({ ...LIMITS, firstAt: at(0), everyDays: 7 }, NOW, members)
  expect([nextSlot({ config }, NOW - 1), nextSlot({ config }, NOW)]).toEqual([
    at(0),
    at(7 * DAY_MS),
  ])
})
