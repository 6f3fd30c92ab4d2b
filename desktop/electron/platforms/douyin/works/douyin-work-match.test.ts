import { expect, test } from 'vitest'
import { matchDouyinWorkListBodies, type ExpectedWork } from './douyin-work-match.ts'

const [ID, OTHER_ID] = ['7400000000000000001', '7400000000000000002']
const SINCE_MS = 1_700_000_000_000
const EXPECTED: ExpectedWork = {
  mediaKind: 'image',
  title: '标题',
  caption: '描 述',
  imageCount: 3,
  sinceMs: SINCE_MS,
  nowMs: SINCE_MS + 1000,
}
const WORK = {
  aweme_id: ID,
  create_time: SINCE_MS / 1000,
  item_title: '标题',
  desc: '标题。描述',
  status: { reviewed: 1 },
}
const PRIVATE = { status: { is_private: true } }

const list = (...changes: object[]) =>
  JSON.stringify({ status_code: 0, aweme_list: changes.map((change) => ({ ...WORK, ...change })) })

test('a published work gives its address, and the newest list its state', () => {
  const bodies = ['<html>', list({}), list({ status: { in_reviewing: true } })]
  expect(matchDouyinWorkListBodies(bodies, EXPECTED)).toEqual({
    state: 'published-record',
    titleMatched: true,
    submittedAt: SINCE_MS,
    awemeId: ID,
    url: `https://www.douyin.com/note/${ID}`,
  })
})

test.each([
  ['an id that is a number', [{ aweme_id: 7_400_000_000 }], 'not-found'],
  [
    'an id in a shared address',
    [{ aweme_id: 1, share_url: `https://www.iesdouyin.com/share/note/${ID}/?a` }],
    'published-record',
  ],
  ['a time in milliseconds', [{ create_time: String(SINCE_MS) }], 'published-record'],
  ['a work from before the task', [{ create_time: SINCE_MS / 1000 - 121 }], 'not-found'],
  ['another description', [{ desc: '别的' }], 'not-found'],
  ['the title only in the description', [{ item_title: '' }], 'published-record'],
  ['another number of images', [{ images: [1, 2, 3, 4] }], 'not-found'],
  ['a review under way', [{ status: { in_reviewing: 1 } }], 'pending-review'],
  ['a second review', [{ status: { in_reviewing: 1, reviewed: 1 } }], 'published-record'],
  ['a rejection', [{ review_struct: { status: '6' } }], 'review-rejected'],
  ['a private work', [PRIVATE], 'not-published'],
  ['a work for friends', [{ status: { private_status: 2 } }], 'not-published'],
  ['a scheduled work', [{ timer: { public_time: 1, status: 0 } }], 'not-published'],
  ['a status that says nothing', [{ status: {} }], 'not-published'],
  ['a hidden try beside it', [{}, { ...PRIVATE, aweme_id: OTHER_ID }], 'published-record'],
  ['two works alike', [{}, { aweme_id: OTHER_ID }], 'ambiguous'],
])('%s', (_case, works, state) => {
  expect(matchDouyinWorkListBodies([list(...works)], EXPECTED).state).toBe(state)
})

test('a description from before may lack the numbers and signs of its steps', () => {
  const expected = { ...EXPECTED, caption: '1. 描\n\n• 述' }
  expect(matchDouyinWorkListBodies([list({})], expected).state).toBe('published-record')
})

test('once the platform has named the work, its published twin does not count', () => {
  const bodies = [list(PRIVATE, { aweme_id: OTHER_ID })]
  expect(matchDouyinWorkListBodies(bodies, { ...EXPECTED, awemeId: ID })).toMatchObject({
    state: 'not-published',
    awemeId: ID,
  })
})
