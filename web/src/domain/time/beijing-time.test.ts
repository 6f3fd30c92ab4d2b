import { expect, test } from 'vitest'
import {
  beijingDay,
  beijingFields,
  formatBeijingTime,
  formatRecentBeijingTime,
  fromBeijingFields,
} from './beijing-time.ts'

test.each([
  ['the next day has begun in Beijing', '2026-03-12T16:30:05Z', '2026-03-13 00:30:05'],
  ['an offset counts', ' 2026-03-12T09:00:00+09:00 ', '2026-03-12 08:00:00'],
  ['an empty text is no time', ' ', ''],
  ['other texts are no time', '昨天', ''],
  ['a missing one is no time', undefined, ''],
])('%s', (_case, time, shown) => {
  expect(formatBeijingTime(time, 'seconds')).toBe(shown)
  expect(formatBeijingTime(time)).toBe(shown.slice(0, 16))
  expect(formatBeijingTime(time, 'short')).toBe(shown.slice(5, 16))
})

test('tomorrow is counted from the day in Beijing', () => {
  expect(beijingDay(1, Date.parse('2026-03-12T15:59:59Z'))).toBe('2026-03-13')
  expect(beijingDay(1, Date.parse('2026-03-12T16:00:00Z'))).toBe('2026-03-14')
})

test.each([
  ['2026-03-12T16:00:00Z', '今天 00:00'],
  ['2026-03-12T15:59:00Z', '昨天 23:59'],
  ['2025-12-31T16:00:00Z', '01-01 00:00'],
  ['2025-12-31T15:59:00Z', '2025-12-31 23:59'],
  ['', ''],
])('on the morning of 13 March, %s reads %s', (time, shown) => {
  expect(formatRecentBeijingTime(time, Date.parse('2026-03-13T01:00:00Z'))).toBe(shown)
})

test('fields are read as Beijing time and filled in again as they were typed', () => {
  const time = fromBeijingFields('2026-03-13', '00:30')
  expect(time).toBe('2026-03-12T16:30:00.000Z')
  expect(beijingFields(time)).toEqual({ day: '2026-03-13', clock: '00:30' })
})

test.each([
  ['2026-02-30', '08:00'],
  ['2026-03-13', '24:00'],
  ['2026-03-13', ''],
  ['', '08:00'],
])('"%s" at "%s" is no time', (day, clock) => {
  expect(fromBeijingFields(day, clock)).toBeUndefined()
})
