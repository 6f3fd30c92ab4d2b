/*
 * Lists, reads, edits, deletes and hands out articles under `/generation`. Both list readers ask
 * for the same catalogue view but check it differently: a page against the filters it was asked
 * for, a set of ids as plain records. Creating, reading and updating one article all end in
 * `parseArticleRecord`; deletions, confirmations and website steps have no parser.
 */
import {
  checkArticleCatalogue,
  type ArticleQuery,
} from '../../contracts/content/article-catalogue.ts'
import {
  parseArticleList,
  parseArticleRecord,
  type ArticleEdit,
  type ArticleRecord,
  type ManualArticle,
} from '../../contracts/content/article.ts'
import { ensure, listOf, type Test } from '../../contracts/readers.ts'
import { CONTROL_OR_DELETE } from '../../contracts/text-rules.ts'
import { call, path, write } from '../call.ts'

const CATALOGUE = { summary: '1', view: 'catalog' }

export const articles = {
  // The fields are picked by name, so anything else in `filters` stays out of the address;
  // undefined ones are dropped by `formQuery`.
  articlesPage: (filters: ArticleQuery) => {
    const { page, pageSize, search, source, state } = filters
    const query = { ...CATALOGUE, page, pageSize, search, source, state }
    return call('GET', '/generation/list', { query }).then((reply) =>
      checkArticleCatalogue(reply, filters),
    )
  },

  /** Takes up to 200 ids. Articles that no longer exist are missing from the result. */
  articlesByIds: async (ids: readonly string[]): Promise<ArticleRecord[]> => {
    ensure(listOf(isArticleId, 200)(ids), '文章标识列表无效')
    // An empty list would add no `articleId` pair at all, and the request would then ask for the
    // catalogue without naming an article.
    if (ids.length === 0) return []
    return parseArticleList(
      await call('GET', '/generation/list', { query: { ...CATALOGUE, articleId: ids } }),
    )
  },

  /** A refused token doesn't end the session: the writer would lose sight of the draft. */
  createManualArticle: (article: ManualArticle, idempotencyKey: string) =>
    write(
      'POST',
      '/generation/manual',
      { body: article, idempotencyKey, retainSession: true },
      parseArticleRecord,
    ),
  getArticle: (articleId: string) =>
    call('GET', path`/generation/${articleId}`).then(parseArticleRecord),
  updateArticle: (articleId: string, edit: ArticleEdit, idempotencyKey?: string) =>
    write(
      'PUT',
      path`/generation/${articleId}`,
      { body: edit, idempotencyKey },
      parseArticleRecord,
    ),
  deleteArticle: (articleId: string) => write('DELETE', path`/generation/${articleId}`),
  // With one id, a missing article counts as deleted and this resolves with undefined. With two or
  // more, `namesSeveralRows` makes the same reply a failure.
  batchDeleteArticles: (ids: readonly string[]) =>
    write('DELETE', '/generation/batch/delete', { body: { ids } }),

  /** Confirmed articles are offered to desktop clients. */
  confirmArticle: (articleId: string) =>
    write('POST', path`/generation/${articleId}/confirm-client`),
  unconfirmArticle: (articleId: string) =>
    write('POST', path`/generation/${articleId}/unconfirm-client`),
  batchConfirm: (ids: readonly string[]) =>
    write('POST', '/generation/confirm-client', { body: { ids } }),

  pushWebsite: (articleId: string) => write('POST', path`/generation/${articleId}/push-website`),
  unpublishWebsite: (articleId: string) =>
    write('POST', path`/generation/${articleId}/unpublish-website`),
}

/**
 * The 200 here is a length in UTF-16 units; the 200 given to `listOf` limits the number of ids.
 */
const isArticleId: Test<string> = (value): value is string =>
  typeof value === 'string' &&
  value.length <= 200 &&
  value.trim() !== '' &&
  !CONTROL_OR_DELETE.test(value)
