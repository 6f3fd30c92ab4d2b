import { expect, test } from 'vitest'
import { formatBytes } from './text/format-bytes.ts'
import { formatDuration } from './videos.ts'

test.each([
  [59.5, '01:00'],
  [3599.4, '59:59'],
  [86_400, '24:00:00'],
  [-1, ''],
  [Infinity, ''],
  ['12', ''],
])('a duration of %s reads "%s"', (seconds, text) => {
  expect(formatDuration(seconds)).toBe(text)
})

test.each([
  [1023, '1023 B'],
  [1280, '1.3 KB'],
  [10_240, '10 KB'],
  [2 ** 41, '2048 GB'],
  [NaN, '0 B'],
])('a size of %s reads "%s"', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text)
})
