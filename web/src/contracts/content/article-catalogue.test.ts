/*
 * Checks that `checkArticleCatalogue` accepts only what the query asked for, in both shapes of
 * reply: a page that the service cut, and a plain array that is filtered and cut on this side. The
 * fixtures build on one another: `page` is a correct answer to `brand`, and later cases change
 * single members of it.
 */
import { expect, test } from 'vitest'
import { checkArticleCatalogue, type ArticleQuery } from './article-catalogue.ts'
import { parseArticleRecord } from './article.ts'

/**
 * Going through the parser fills the members left out, so `keyword` is empty and both flags are
 * false unless `change` sets them.
 */
const article = (id: string, change: object = {}) =>
  parseArticleRecord({ id, title: 'Brand 护嗓糖', createdAt: '2026-03-01', ...change })

const anything: ArticleQuery = { page: 1, pageSize: 2, search: '', source: '', state: '' }
/**
 * Spaces and lower case are deliberate input: the filter is trimmed to "brand" and still finds the
 * title "Brand 护嗓糖".
 */
const brand: ArticleQuery = { ...anything, search: ' brand ' }
const filters = { search: 'brand', source: '', state: '' }

/**
 * Five articles at two a page make ceil(5 / 2) = 3 pages, so this is the last.
 */
const page = { items: [article('a1')], total: 5, page: 3, pageSize: 2, totalPages: 3, filters }

test('a page past the end of the list is answered with the last one', () => {
  expect(checkArticleCatalogue(page, { ...brand, page: 5 })).toStrictEqual(page)
})

test('a service that knows no filters may only answer a query without any', () => {
  // `anything` asks for page 1, so the page must change along with the loss of `filters`.
  const { filters: _filters, ...plain } = { ...page, page: 1 }
  expect(checkArticleCatalogue(plain, anything).items).toEqual(page.items)
  expect(() => checkArticleCatalogue(plain, brand)).toThrow('服务端暂不支持完整文章筛选')
})

test('a plain list is filtered, sorted and cut here', () => {
  const articles = [
    article('b', { createdAt: '2026-03-01' }),
    article('a', { createdAt: '2026-03-01' }),
    article('c', { createdAt: '2026-03-02' }),
    article('d', { title: '别的' }),
  ]
  // The title of d doesn't match. The rest sort as c, a, b: newest first, then by id. Page 9
  // becomes page 2 of 2, which holds b alone.
  const second = checkArticleCatalogue(articles, { ...brand, page: 9 })
  expect(second).toMatchObject({ total: 3, page: 2, totalPages: 2, filters })
  expect(second.items.map(({ id }) => id)).toEqual(['b'])
})

test.each([
  ['source', 'website', ['site', 'task']],
  ['source', 'quick', ['quick']],
  ['state', 'draft', ['site', 'quick']],
  ['state', 'client', ['task']],
  ['state', 'website', ['task']],
])('the %s "%s" finds its articles', (filter, wanted, found) => {
  const articles = [
    article('site', { source: 'site' }),
    article('quick', { source: 'quick' }),
    article('task', { source: 'website_task', clientConfirmed: true, websitePublished: true }),
  ]
  // A page size of 9 keeps the matches on one page, so paging can't hide one.
  const query = { ...anything, pageSize: 9, [filter]: wanted }
  const { items } = checkArticleCatalogue(articles, query)
  expect(items.map(({ id }) => id).toSorted()).toEqual(found.toSorted())
})

/**
 * Valid as it stands, because a page may hold fewer articles than its size; a row below fails only
 * through its own change.
 */
const empty = { ...page, items: [], page: 1 }

test.each([
  ['文章列表分页响应格式无效', { ...empty, total: 0, items: [article('a1')], totalPages: 1 }],
  ['文章列表分页响应格式无效', { ...empty, totalPages: 2 }],
  ['文章列表包含重复记录', { ...empty, items: [article('a1'), article('a1')] }],
  ['文章筛选条件无效', { ...empty, filters: { state: 'lost' } }],
  ['文章列表与当前筛选不一致', { ...empty, filters: { search: 'other' } }],
  ['文章列表与当前筛选不一致', { ...empty, pageSize: 3, totalPages: 2 }],
  ['文章列表与当前筛选不一致', { ...empty, page: 2 }],
  ['文章列表与当前筛选不一致', { ...empty, items: [article('a1', { title: '别的' })] }],
])('%s', (message, reply) => {
  expect(() => checkArticleCatalogue(reply, brand)).toThrow(message)
})
