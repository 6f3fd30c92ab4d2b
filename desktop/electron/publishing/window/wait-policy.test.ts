import { expect, test } from 'vitest'
import { retryablePublishingRead } from './wait-policy.ts'

test.each([
  ['DYC_WINDOW_CLOSED', true],
  ['CLOUD_UNAVAILABLE', true],
  ['CSDN_LOAD_FAILED', false],
  ['BL_RECOVERY_LOAD_FAILED', false],
  ['ZH_RECHECK_TIMEOUT', false],
  [undefined, false],
])('a read that failed with %s may be retried: %s', (code, expected) => {
  expect(retryablePublishingRead(Object.assign(new Error('failed'), { code }))).toBe(expected)
})
