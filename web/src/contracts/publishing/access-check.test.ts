/*
 * Tests that the reader of link checks returns a sound reply unchanged and refuses one whose
 * members are invalid or contradict each other. The refused replies are undefined and a shared
 * sample with one member altered.
 */
import { expect, test } from 'vitest'
import { parseAccessCheck } from './access-check.ts'

/**
 * The capital in id and the leading zeros of platformErrorCode must come back as they are.
 */
const check = {
  id: '0A000000-0000-0000-0000-00000000000f',
  requestId: '0a000000-0000-0000-0000-000000000001',
  taskId: 't/1',
  state: 'completed',
  startedAt: '2026-03-01T02:00:00Z',
  expiresAt: '2026-03-01T02:01:00Z',
  finishedAt: '2026-03-01T02:00:05Z',
  signal: 'unconfirmed-http-response',
  httpStatus: 200,
  platformErrorCode: '00404',
  environment: 'server-anonymous-http',
  publicAccessVerified: false,
}

test('a check keeps its twelve fields; a post that was never checked has none', () => {
  // The additional address must not come through.
  expect(parseAccessCheck({ ...check, address: 'https://a.example' })).toStrictEqual(check)
  expect(
    parseAccessCheck({ ...check, state: 'pending', finishedAt: '', httpStatus: null }),
  ).toBeTruthy()
  // Here null means that there is no check, while undefined is refused below.
  expect(parseAccessCheck(null)).toBeNull()
})

// The state and finishedAt go together: completed without an end and pending with one both fail.
test.each([
  ['链接检查响应无效', undefined],
  ['链接检查标识无效', { ...check, requestId: 'r1' }],
  ['链接检查任务标识无效', { ...check, taskId: 't 1' }],
  ['链接检查时间无效', { ...check, startedAt: '' }],
  ['链接检查状态无效', { ...check, finishedAt: '' }],
  ['链接检查状态无效', { ...check, state: 'pending' }],
  ['链接检查状态无效', { ...check, httpStatus: 99 }],
  ['链接检查状态无效', { ...check, platformErrorCode: 'E404' }],
  ['链接检查状态无效', { ...check, publicAccessVerified: true }],
])('%s', (message, value) => {
  expect(() => parseAccessCheck(value)).toThrow(message)
})
