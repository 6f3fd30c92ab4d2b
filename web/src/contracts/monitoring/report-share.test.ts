/*
 * Checks which replies count as a share, and where the parsers for monitoring reports and for
 * brand evaluations part ways: over a share that has ended.
 */
import { expect, test } from 'vitest'
import { parseEvaluationShareState, parseMonitorShareState } from './report-share.ts'

const share = { token: 'a/b', createdAt: '2026-03-01T02:00:00Z', expiresAt: null }

test('a share comes alone or as a member, and an empty one is none', () => {
  expect(parseMonitorShareState({ share })).toStrictEqual({ share })
  expect(parseMonitorShareState(share)).toStrictEqual({ share })
  expect(parseMonitorShareState({ share: null })).toStrictEqual({ share: null })
  // Token and both dates are empty here; a single filled one would be enough to make a share.
  expect(parseMonitorShareState({ token: '' })).toStrictEqual({ share: null })
  expect(() => parseMonitorShareState([share])).toThrow('分享状态响应无效')
})

test('only evaluations go on describing a share that is over', () => {
  // The strict comparisons below also show that `status` never reaches the result.
  const revoked = { ...share, status: 'revoked' }
  expect(parseEvaluationShareState({ share: revoked })).toStrictEqual({ share: null })
  expect(parseEvaluationShareState({ ...share, status: 'active' })).toStrictEqual({ share })
  expect(parseMonitorShareState({ share: revoked })).toStrictEqual({ share })
})
