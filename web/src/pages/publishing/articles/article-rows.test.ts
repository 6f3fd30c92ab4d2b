import { expect, test } from 'vitest'
import type { ArticleTaskRow } from '../data/list-indexes.ts'
import { ACCOUNT, onDay, step, taskRow } from '../data/testing.ts'
import { sortArticleRows } from './article-order.ts'
import { buildArticleRows, isAvailable } from './article-rows.ts'

const article = (id: string, day = 1) => ({
  id,
  title: id,
  via: 'llm',
  createdAt: onDay(day),
  updatedAt: '',
})

const RELEASED: Partial<ArticleTaskRow> = {
  status: 'cancelled',
  manualResult: {
    result: 'not-published',
    confirmedAt: onDay(2),
    confirmedBy: 'user',
    disposition: { version: 1, releasedAt: onDay(2), deletedAt: '' },
  },
}

test.each<[string, Partial<ArticleTaskRow>[], string[], boolean]>([
  ['a released task frees its account', [RELEASED], ['muted'], true],
  ['a failed task holds its account', [{ status: 'failed' }], ['attention'], false],
  ['an archived task holds it too', [{ archivedAt: onDay(3) }], ['muted'], false],
  [
    'a post counts before a later failure',
    [{ status: 'published' }, { status: 'failed', createdAt: onDay(5) }],
    ['published'],
    false,
  ],
  [
    'a login that was bound anew still has its post',
    [{ status: 'published', platformAccountId: 'former' }],
    ['published'],
    false,
  ],
  [
    'a task that waits for a lost account needs the user',
    [{ status: 'queued', platformAccountId: 'lost', accountId: 'lost' }],
    ['attention'],
    true,
  ],
])('%s', async (_behaviour, states, standings, available) => {
  const tasks = states.map((state, index) => taskRow({ ...state, id: `task-${index}` }))
  const [row] = await buildArticleRows([article('article')], [ACCOUNT], tasks, step)
  expect(row!.current.map(({ standing }) => standing)).toEqual(standings)
  expect(isAvailable(row!, ACCOUNT)).toBe(available)
})

test.each([
  ['unpublished', ['new', 'old', 'stuck', 'out']],
  ['activity', ['stuck', 'out', 'new', 'old']],
  ['created', ['new', 'out', 'stuck', 'old']],
] as const)('the order %s', async (sort, ids) => {
  const articles = [article('old', 1), article('stuck', 2), article('out', 3), article('new', 4)]
  const tasks = [
    taskRow({ articleId: 'stuck' }),
    taskRow({ articleId: 'out', status: 'published', finishedAt: onDay(9) }),
  ]
  const rows = await buildArticleRows(articles, [ACCOUNT], tasks, step)
  expect(sortArticleRows(rows, sort).map((row) => row.article.id)).toEqual(ids)
})
