import { expect, test } from 'vitest'
import { beijingDay, formatBeijingTime } from './beijing-time.ts'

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
