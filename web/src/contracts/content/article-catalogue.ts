/*
 * Turns a service's article list into one page that provably fits a query, or throws. The query's
 * filters are normalized first; then a bare array is filtered, sorted and cut here, while a paged
 * reply is parsed and compared with the query. Both ways share `matchesArticleFilters` and
 * `countPages`, so they agree on what matches and on how many pages there are.
 */
import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import {
  ARTICLE_INVALID,
  parseArticleList,
  parseArticleRecord,
  type ArticleRecord,
} from './article.ts'
import { ensure, pick, whole } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

const isSource = oneOf(['', 'manual', 'command', 'quick', 'biomimic', 'website'])
const isState = oneOf(['', 'draft', 'client', 'website'])

/** Which articles a list shows; an empty member lets all pass. */
interface ArticleFilters {
  /** Part of the title or the keyword. */
  search: string
  /**
   * `website` covers two stored sources, as `sourceFilterOf` maps them.
   */
  source: '' | 'manual' | 'command' | 'quick' | 'biomimic' | 'website'
  /**
   * These overlap: an article both confirmed and published is found under `client` and under
   * `website`.
   */
  state: '' | 'draft' | 'client' | 'website'
}

export interface ArticleQuery extends ArticleFilters {
  /**
   * Counted from 1; a page past the end means the last page.
   */
  page: number
  pageSize: number
}

export interface ArticlePage {
  items: ArticleRecord[]
  total: number
  page: number
  pageSize: number
  /**
   * At least 1, even when `total` is 0.
   */
  totalPages: number
  /** As the service applied them. Older services apply none and don't name any. */
  filters?: ArticleFilters
}

/**
 * Takes a query as well as a reply's `filters`, ignoring further members. Missing members become
 * empty, and `search` is trimmed, so that both sides can be compared with `===`.
 */
function checkArticleFilters(value: unknown): ArticleFilters {
  ensure(isRecord(value), ARTICLE_INVALID)
  const { search = '', source = '', state = '' } = value
  ensure(
    isText(search, 0, 200) && !CONTROL_OR_DELETE.test(search) && isSource(source) && isState(state),
    '文章筛选条件无效',
  )
  return { search: search.trim(), source, state }
}

/**
 * An empty search matches, since each text includes the empty string. Title and keyword are joined
 * by a space, so a search may also span the end of one and the start of the other.
 */
function matchesArticleFilters(article: ArticleRecord, filters: ArticleFilters): boolean {
  const { search, source, state } = filters
  const searched = `${article.title} ${article.keyword}`.toLowerCase()
  return (
    searched.includes(search.toLowerCase()) &&
    (source === '' || source === sourceFilterOf(article)) &&
    (state === '' || hasState(article, state))
  )
}

export function sourceFilterOf({ source }: ArticleRecord): string {
  // Other sources pass unchanged, and one that no filter offers is found only with an empty source
  // filter.
  return source === 'website_task' || source === 'site' ? 'website' : source
}

function hasState(article: ArticleRecord, state: 'draft' | 'client' | 'website'): boolean {
  const { clientConfirmed, websitePublished } = article
  if (state === 'client') return clientConfirmed
  return state === 'website' ? websitePublished : !clientConfirmed && !websitePublished
}

/**
 * The lower bound of 1 for `pageSize` also keeps `countPages` from dividing by zero.
 */
const COUNTS = { total: whole(0), page: whole(1), pageSize: whole(1) }

function parseArticlePage(reply: unknown): ArticlePage {
  if (Array.isArray(reply)) {
    const items = parseArticleList(reply)
    const { length } = items
    return { items, total: length, page: 1, pageSize: Math.max(length, 1), totalPages: 1 }
  }
  ensure(isRecord(reply), ARTICLE_INVALID)
  const message = '文章列表分页响应格式无效'
  const counts = pick(reply, COUNTS, message)
  // Computed here because a reply may omit it; one that is sent must agree. A total of 5 at size 2
  // gives 3.
  const totalPages = countPages(counts.total, counts.pageSize)
  const { items, filters } = reply
  // Too many articles are refused, but a short page passes.
  ensure(
    Array.isArray(items) &&
      items.length <= Math.min(counts.pageSize, counts.total) &&
      (reply.totalPages === undefined || reply.totalPages === totalPages),
    message,
  )
  const articles = items.map(parseArticleRecord)
  ensure(new Set(articles.map(({ id }) => id)).size === items.length, '文章列表包含重复记录')
  // `filters` is left out when the reply has none, as `checkArticleCatalogue` tells an older
  // service by its absence.
  return {
    items: articles,
    ...counts,
    totalPages,
    ...(filters !== undefined && { filters: checkArticleFilters(filters) }),
  }
}

/** Refuses a page that isn't what `query` asked for, so that no list shows unfiltered articles. */
export function checkArticleCatalogue(reply: unknown, query: ArticleQuery): ArticlePage {
  const filters = checkArticleFilters(query)
  if (Array.isArray(reply)) return cutPage(parseArticleList(reply), query, filters)
  const page = parseArticlePage(reply)
  // This must come before the comparison below, where missing filters are replaced by the query's
  // own and would match trivially.
  ensure(
    page.filters !== undefined || Object.values(filters).every((filter) => filter === ''),
    '服务端暂不支持完整文章筛选，请稍后刷新重试；当前不会把本页当作全部结果。',
  )
  const applied = page.filters ?? filters
  // Asking for page 5 of 3 requires page 3 in the reply. The articles are tested too, so naming
  // the right filters isn't enough.
  ensure(
    applied.search === filters.search &&
      applied.source === filters.source &&
      applied.state === filters.state &&
      page.pageSize === query.pageSize &&
      page.page === Math.min(query.page, page.totalPages) &&
      page.items.every((article) => matchesArticleFilters(article, filters)),
    '文章列表与当前筛选不一致，请刷新重试',
  )
  return { ...page, filters }
}

/** An older service sends all articles at once, whatever it was asked for. */
function cutPage(
  articles: readonly ArticleRecord[],
  { page: wanted, pageSize }: ArticleQuery,
  filters: ArticleFilters,
): ArticlePage {
  // Filtering comes before counting, so `total` and the page number refer to matches only.
  const matching = articles
    .filter((article) => matchesArticleFilters(article, filters))
    .toSorted(newestFirst)
  const totalPages = countPages(matching.length, pageSize)
  const page = Math.min(wanted, totalPages)
  // With 3 matches at size 2, page 2 slices from 2 to 4 and gets the one that is left.
  const items = matching.slice((page - 1) * pageSize, page * pageSize)
  return { items, total: matching.length, page, pageSize, totalPages, filters }
}

/**
 * Dates are compared as text, which gives time order only if they share a format that sorts that
 * way. The id breaks ties, so pages don't depend on the order of the reply.
 */
function newestFirst(a: ArticleRecord, b: ArticleRecord): number {
  if (a.createdAt === b.createdAt) return a.id < b.id ? -1 : 1
  return a.createdAt > b.createdAt ? -1 : 1
}

function countPages(total: number, pageSize: number): number {
  // An empty list still has page 1, which keeps the page number from falling to 0.
  return Math.max(1, Math.ceil(total / pageSize))
}
