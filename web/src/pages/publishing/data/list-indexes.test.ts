import { expect, test } from 'vitest'
import { applyIndexRevision, parseArticleTaskIndex } from './list-indexes.ts'
import { onDay, step, taskRow } from './testing.ts'

const held = { revision: 'a'.repeat(64), rows: ['held'] }
const parseRows = async () => ['new']

test('the held rows stay while the service says that they are current', async () => {
  const { revision } = held
  expect(await applyIndexRevision({ notModified: true, revision }, held, parseRows)).toBe(held)
  expect(await applyIndexRevision({}, held, parseRows)).toEqual({ revision: '', rows: ['new'] })
})

test.each([
  [{ notModified: true, revision: 'b'.repeat(64) }, held, '列表版本已失效'],
  [{ notModified: true }, undefined, '列表版本已失效'],
  [{ notModified: 'true', revision: held.revision }, held, '列表响应无效'],
  [{ revision: 'A'.repeat(64) }, held, '列表版本无效'],
])('the reply %j is refused', async (reply, list, message) => {
  await expect(applyIndexRevision(reply, list, parseRows)).rejects.toThrow(message)
})

test('a long index keeps its order, and may hold no task twice', async () => {
  const rows = Array.from({ length: 600 }, (_, index) => taskRow({ id: `task-${index}` }))
  expect(await parseArticleTaskIndex(rows, step)).toEqual(rows)
  await expect(parseArticleTaskIndex([...rows, rows[0]], step)).rejects.toThrow('索引无效')
})

const released = {
  result: 'not-published',
  confirmedAt: onDay(2),
  confirmedBy: 'user',
  disposition: { version: 1, releasedAt: onDay(2), deletedAt: '' },
}

test.each([
  ['an unknown status', { status: 'gone' }, '发布记录索引无效'],
  ['no time of creation', { createdAt: '' }, '文章发布状态索引无效'],
  ['a post without its time', { status: 'published', finishedAt: '' }, '发布记录完成时间无效'],
  ['a release of what may be out', { manualResult: released }, '已释放任务状态无效'],
])('a row with %s spoils the index', async (_case, members, message) => {
  await expect(parseArticleTaskIndex([{ ...taskRow(), ...members }], step)).rejects.toThrow(message)
})
