import { oneOf } from '#bridge/shapes.ts'
import { expect, test } from 'vitest'
import {
  isCalendarDate,
  isCanonicalTime,
  isTime,
  keep,
  listFromReply,
  listOf,
  optional,
  pick,
  recordOf,
  text,
  whole,
} from './readers.ts'

const TASK = {
  id: text(1),
  progress: whole(0, 100),
  status: oneOf(['queued', 'published']),
  links: listOf(recordOf({ url: text(1) })),
  archivedAt: optional(isTime),
}

const task = { id: 't1', progress: 40, status: 'queued', links: [{ url: 'https://a.example' }] }

test('a reply becomes a new object of the members that were asked for', () => {
  expect(pick({ ...task, secret: 'x' }, TASK, '任务无效')).toStrictEqual(task)
})

test.each([
  ['nothing at all', null],
  ['a list', [task]],
  ['an empty text', { ...task, id: '' }],
  ['a number out of its bounds', { ...task, progress: 101 }],
  ['a value outside its list', { ...task, status: 'lost' }],
  ['a missing member', { ...task, links: undefined }],
  ['a wrong member further down', { ...task, links: [{ url: 1 }] }],
  ['an optional member that is there but wrong', { ...task, archivedAt: 'soon' }],
])('%s refuses the whole reply', (_what, reply) => {
  expect(() => pick(reply, TASK, '任务无效')).toThrow('任务无效')
})

test('a lenient check drops only what is wrong', () => {
  expect(keep({ ...task, progress: '40', archivedAt: null }, TASK)).toStrictEqual({
    id: 't1',
    status: 'queued',
    links: task.links,
  })
})

test.each([
  ['2026-02-28T10:00:00.000Z', { time: true, canonical: true, date: false }],
  ['2026-02-28T10:00:00+08:00', { time: true, canonical: false, date: false }],
  ['2026-02-28 10:00:00', { time: true, canonical: false, date: false }],
  ['2026-02-28', { time: true, canonical: false, date: true }],
  ['2026/03/10 12:00:00', { time: true, canonical: false, date: false }],
  ['2026-3-1 9:05', { time: true, canonical: false, date: false }],
  // The date parser takes all of these for some instant.
  ['2026-02-30', { time: false, canonical: false, date: false }],
  ['2026-02-30T10:00:00.000Z', { time: false, canonical: false, date: false }],
  ['2026/2/30 9:05', { time: false, canonical: false, date: false }],
  ['t-1', { time: false, canonical: false, date: false }],
  ['2026', { time: false, canonical: false, date: false }],
  ['2026-02-28 (soon)', { time: false, canonical: false, date: false }],
])('what "%s" counts as', (value, kinds) => {
  expect({
    time: isTime(value),
    canonical: isCanonicalTime(value),
    date: isCalendarDate(value),
  }).toEqual(kinds)
})

test.each([
  ['the reply itself', [1], [1]],
  ['the first member that is a list', { total: 1, rows: [], items: [1] }, [1]],
  ['an empty list, too', { items: [], rows: [1] }, []],
  ['nothing of anything else', 'rows', []],
])('a list is found in %s', (_where, reply, list) => {
  expect(listFromReply(reply)).toEqual(list)
})
