/*
 * Checks the request for album image descriptions and the state that comes back for it. The state
 * cases start from two consistent replies, one pending and one partial, and each refused case
 * changes a few members so that they contradict the rest.
 */
import { expect, test } from 'vitest'
import { buildAlbumDescriptionRequest, parseAlbumDescriptionState } from './album-description.ts'

test.each([
  ['图片描述数据无效', ['i1']],
  ['图片描述参数无效', { ids: ['i1'], force: true }],
  ['请选择 1～200 张不重复的图片', { ids: [] }],
  ['请选择 1～200 张不重复的图片', { ids: ['i1', 'i1'] }],
  ['请选择 1～200 张不重复的图片', { ids: [' i1'] }],
])('no images are described: %s', (message, values) => {
  expect(() => buildAlbumDescriptionRequest(values)).toThrow(message)
})

/**
 * Two of three images are done at 2 each, so the cost is 4 and 2 remain reserved for the third.
 */
const state = {
  requestId: 'request-1',
  request: { ids: ['i1', 'i2', 'i3'] },
  status: 'pending',
  completedIds: ['i1', 'i2'],
  completed: 2,
  total: 3,
  unitCost: 2,
  cost: 4,
  reserved: 2,
  createdAt: '2026-03-01T02:00:00Z',
  completedAt: '',
  error: '',
  code: '',
}
const completedAt = '2026-03-01T02:01:00Z'
/**
 * An ended request reserves nothing more, has an end time and says what went wrong.
 */
const partial = {
  ...state,
  status: 'partial',
  reserved: 0,
  completedAt,
  error: '模型超时',
  code: 'TIMEOUT',
}

test.each([state, partial])('a request that is $status comes through whole', (reply) => {
  expect(parseAlbumDescriptionState(reply)).toStrictEqual(reply)
})

/**
 * With all three images done, neither "pending" nor "partial" fits any longer.
 */
const all = { completedIds: state.request.ids, completed: 3, cost: 6, reserved: 0 }

test.each([
  ['图片描述进度无效', { ...state, completedIds: ['i2', 'i3'] }],
  ['图片描述进度无效', { ...state, completed: 1 }],
  ['图片描述状态无效', { ...state, ...all }],
  ['图片描述状态无效', { ...partial, ...all }],
  ['图片描述状态无效', { ...state, error: null }],
  ['图片描述时间无效', { ...state, completedAt }],
  ['图片描述时间无效', { ...partial, completedAt: '' }],
  ['图片描述错误状态无效', { ...partial, code: '' }],
  ['图片描述错误状态无效', { ...state, error: '模型超时' }],
])('%s', (message, reply) => {
  expect(() => parseAlbumDescriptionState(reply)).toThrow(message)
})
