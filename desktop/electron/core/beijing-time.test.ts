import { expect, test } from 'vitest'
import { readBeijingTime, type YearRule } from './beijing-time.ts'

// Still the old year in UTC.
const NOW = Date.parse('2025-01-01T00:30+08:00')

test.each<[string, YearRule | undefined, string | undefined]>([
  ['2024-02-2910:20:30', undefined, '2024-02-29T10:20:30'],
  ['今天00:10', undefined, '2025-01-01T00:10'],
  ['昨天23:59', undefined, '2024-12-31T23:59'],
  ['12-3123:50', 'a-day-ahead', '2024-12-31T23:50'],
  ['01-0200:30', 'a-day-ahead', '2025-01-02T00:30'],
  ['01-0200:31', 'a-day-ahead', '2024-01-02T00:31'],
  ['02-2910:00', 'a-day-ahead', '2024-02-29T10:00'],
  ['01-0123:00', 'after-today', '2025-01-01T23:00'],
  ['01-0200:10', 'after-today', '2024-01-02T00:10'],
  ['12-3123:50', undefined, undefined],
  ['2025-02-3010:00', undefined, undefined],
  ['2025-01-0124:00', undefined, undefined],
  ['13-0110:00', 'a-day-ahead', undefined],
])('%s by the rule %s is %s', (text, rule, expected) => {
  expect(readBeijingTime(text, NOW, rule)).toBe(expected && Date.parse(`${expected}+08:00`))
})

test('without a clock only a full date is read', () => {
  expect(readBeijingTime('今天10:00', Number.NaN)).toBeUndefined()
  expect(readBeijingTime('2025-01-0108:00', Number.NaN)).toBe(Date.UTC(2025, 0, 1))
})
