import { isSha256 } from '#bridge/identifiers.ts'
import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import {
  parseTaskDisposition,
  type ManualResult,
} from '../../../contracts/publishing/manual-result.ts'
import {
  PUBLISH_TASK_STATUSES,
  type PublishTaskRecord,
} from '../../../contracts/publishing/publishing-task.ts'
import { ensure, isMissing, nameList, textOr } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
import { parseInTurns } from './slices.ts'

/**
 * The service's long lists in short rows. Their checks run on tens of thousands of rows while the
 * user types, so they are written out and don't go through `pick`.
 */

export type RecordIndexRow = Pick<
  PublishTaskRecord,
  | 'id'
  | 'articleId'
  | 'platformAccountId'
  | 'platformKey'
  | 'accountId'
  | 'status'
  | 'attempt'
  | 'updatedAt'
  | 'error'
  | 'verification'
  | 'archivedAt'
  | 'manualResult'
> &
  Partial<Pick<PublishTaskRecord, 'finishedAt' | 'scheduledAt'>>

export type ArticleTaskRow = RecordIndexRow & Pick<PublishTaskRecord, 'createdAt' | 'accountName'>

export interface CatalogueArticle {
  id: string
  title: string
  createdAt: string
  updatedAt: string
  /** "llm" for an article that was generated. */
  via: string
  templateNames?: string[]
}

export interface IndexedList<Row> {
  /** Empty when the service gave none. */
  revision: string
  rows: Row[]
}

/** The list that a reply stands for: the held one if that is still current, else its own rows. */
export async function applyIndexRevision<Row>(
  { notModified, revision }: Record<string, unknown>,
  held: IndexedList<Row> | undefined,
  parseRows: () => Promise<Row[]>,
): Promise<IndexedList<Row>> {
  if (notModified === true) {
    ensure(held !== undefined && revision === held.revision, '列表版本已失效，请重新同步')
    return held
  }
  ensure(notModified === undefined || notModified === false, '列表响应无效')
  ensure(revision === undefined || isSha256(revision), '列表版本无效')
  return { revision: revision ?? '', rows: await parseRows() }
}

const INDEX_INVALID = '发布记录索引无效'
const ARTICLE_INDEX_INVALID = '文章发布状态索引无效'
const CATALOGUE_INVALID = '文章目录无效'

export const parseRecordIndex = listParser(parseIndexRow, INDEX_INVALID)
export const parseArticleTaskIndex = listParser(parseArticleTaskRow, ARTICLE_INDEX_INVALID)
export const parseArticleCatalogue = listParser(parseCatalogueRow, CATALOGUE_INVALID)

/** Whether a record that was read in full is still the one that its row tells of. */
export function agreesWithRow(record: PublishTaskRecord, row: RecordIndexRow): boolean {
  const members: Record<string, unknown> = { ...record }
  return Object.entries(row).every(
    ([name, value]) => JSON.stringify(value) === JSON.stringify(members[name]),
  )
}

/** An article of a reply that is no catalogue, and so has no check of its own. */
export function readListedArticle(article: Record<string, unknown>): CatalogueArticle {
  return {
    id: textOr(article.id, ''),
    title: textOr(article.title, ''),
    createdAt: textOr(article.createdAt, ''),
    updatedAt: textOr(article.updatedAt, ''),
    via: textOr(article.via, ''),
    templateNames: nameList(article.templateNames),
  }
}

function listParser<Row extends { id: string }>(parseRow: (row: unknown) => Row, message: string) {
  return async (rows: unknown, step: Step): Promise<Row[]> => {
    ensure(Array.isArray(rows), message)
    return parseInTurns(rows, (slice) => slice.map(parseRow), message, step)
  }
}

const isString = (value: unknown): value is string => typeof value === 'string'
const isInstant = (value: unknown): value is string =>
  typeof value === 'string' && !Number.isNaN(Date.parse(value))
const isStatus = oneOf(PUBLISH_TASK_STATUSES)
const isVerification = oneOf(['', 'client-reported', 'user-confirmed'])
const isResult = oneOf(['published', 'not-published', 'reviewing'])

function parseIndexRow(value: unknown): RecordIndexRow {
  ensure(isRecord(value), INDEX_INVALID)
  const { id, articleId, platformAccountId, platformKey, accountId, status, attempt } = value
  const { updatedAt, error, verification, finishedAt, scheduledAt, archivedAt } = value
  ensure(isString(id) && id !== '' && isString(articleId) && isString(error), INDEX_INVALID)
  ensure(isString(platformAccountId) && isString(accountId), INDEX_INVALID)
  ensure(isPlatformKey(platformKey) && isStatus(status) && isWhole(attempt, 0), INDEX_INVALID)
  ensure(isInstant(updatedAt) && isVerification(verification), INDEX_INVALID)
  const row: RecordIndexRow = {
    id,
    articleId,
    platformAccountId,
    platformKey,
    accountId,
    status,
    attempt,
    updatedAt,
    error,
    verification,
  }
  if (!isMissing(finishedAt)) {
    const isOpen = finishedAt === '' && status !== 'published'
    ensure(isString(finishedAt) && (isOpen || isInstant(finishedAt)), '发布记录完成时间无效')
    row.finishedAt = finishedAt
  }
  if (!isMissing(scheduledAt)) {
    ensure(isInstant(scheduledAt), '发布记录排期时间无效')
    row.scheduledAt = scheduledAt
  }
  if (!isMissing(archivedAt)) {
    ensure(isInstant(archivedAt), '任务归档时间无效')
    row.archivedAt = archivedAt
  }
  if (!isMissing(value.manualResult)) {
    row.manualResult = parseRowResult(value.manualResult, status === 'cancelled')
  }
  return row
}

/** Its members stand in the order of the full record's, with which it is compared as text. */
function parseRowResult(value: unknown, isCancelled: boolean): ManualResult {
  ensure(isRecord(value), INDEX_INVALID)
  const { result, confirmedAt, confirmedBy, disposition } = value
  ensure(isResult(result) && isString(confirmedAt) && isString(confirmedBy), INDEX_INVALID)
  if (isMissing(disposition)) return { result, confirmedAt, confirmedBy }
  ensure(isCancelled && result === 'not-published', '已释放任务状态无效')
  return { result, confirmedAt, confirmedBy, disposition: parseTaskDisposition(disposition) }
}

function parseArticleTaskRow(value: unknown): ArticleTaskRow {
  ensure(isRecord(value), ARTICLE_INDEX_INVALID)
  const { createdAt, accountName } = value
  ensure(isInstant(createdAt) && isString(accountName), ARTICLE_INDEX_INVALID)
  return Object.assign(parseIndexRow(value), { createdAt, accountName })
}

function parseCatalogueRow(value: unknown): CatalogueArticle {
  ensure(isRecord(value), CATALOGUE_INVALID)
  const { id, title, createdAt, via } = value
  ensure(isString(id) && id !== '' && isString(title), CATALOGUE_INVALID)
  ensure(isInstant(createdAt) && isString(via), CATALOGUE_INVALID)
  return { id, title, createdAt, updatedAt: textOr(value.updatedAt, ''), via }
}
