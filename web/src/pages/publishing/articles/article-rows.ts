import type { PlatformAccountRecord } from '../../../contracts/media/platform-account.ts'
import {
  CurrentTaskFinder,
  type AccountIdentity,
} from '../../../features/platform-accounts/account-tasks.ts'
import { groupBy } from '../../../domain/group-by.ts'
import type { Step } from '../../../session/session-scope.ts'
import type { ArticleTaskRow, CatalogueArticle } from '../data/list-indexes.ts'
import { mapInTurns } from '../data/slices.ts'
import { hasLostAccount, taskStatusPresentation } from '../tasks/task-status.ts'
import { activityTime, instantOf } from '../tasks/task-times.ts'

/** In the order in which an article's chips stand. */
const STANDINGS = ['attention', 'active', 'published', 'muted'] as const
export type Standing = (typeof STANDINGS)[number]

type Accounts = readonly PlatformAccountRecord[]

/** How an article stands with one account. */
export interface CurrentTask {
  task: ArticleTaskRow
  standing: Standing
  at: number
}

/** An article with all that its row shows and is sorted by. Times are instants, 0 where there is none. */
export interface ArticleRow {
  article: CatalogueArticle
  tasks: readonly ArticleTaskRow[]
  current: CurrentTask[]
  published: number
  attention: number
  pending: number
  latestPublishedAt: number
  latestActivityAt: number
  latestAttentionAt: number
  createdAt: number
  /** When the article itself last changed. */
  recency: number
}

export function buildArticleRows(
  articles: readonly CatalogueArticle[],
  accounts: Accounts,
  tasks: readonly ArticleTaskRow[],
  step: Step,
): Promise<ArticleRow[]> {
  const byArticle = groupBy(tasks, ({ articleId }) => articleId)
  const rowOf = (article: CatalogueArticle) =>
    buildRow(article, byArticle.get(article.id) ?? [], accounts)
  return mapInTurns(articles, (slice) => slice.map(rowOf), step)
}

/** Whether the article can still be sent to the account. A task that was released holds nothing back. */
export function isAvailable(
  { article, tasks }: ArticleRow,
  account: PlatformAccountRecord,
): boolean {
  return account.bound && !CurrentTaskFinder(tasks, article.id, account)
}

function buildRow(
  article: CatalogueArticle,
  tasks: readonly ArticleTaskRow[],
  accounts: Accounts,
): ArticleRow {
  const createdAt = instantOf(article.createdAt)
  const row: ArticleRow = {
    article,
    tasks,
    current: currentTasks(article.id, tasks, accounts),
    published: 0,
    attention: 0,
    pending: 0,
    latestPublishedAt: 0,
    latestActivityAt: 0,
    latestAttentionAt: 0,
    createdAt,
    recency: Math.max(createdAt, instantOf(article.updatedAt)),
  }
  for (const { standing, at } of row.current) {
    row.latestActivityAt = Math.max(row.latestActivityAt, at)
    if (standing === 'active') row.pending += 1
    if (standing === 'published') {
      row.published += 1
      row.latestPublishedAt = Math.max(row.latestPublishedAt, at)
    }
    if (standing === 'attention') {
      row.attention += 1
      row.latestAttentionAt = Math.max(row.latestAttentionAt, at)
    }
  }
  return row
}

function currentTasks(
  articleId: string,
  tasks: readonly ArticleTaskRow[],
  accounts: Accounts,
): CurrentTask[] {
  const logins: AccountIdentity[] = []
  for (const { platformAccountId: id, platformKey, accountId } of tasks) {
    const login = logins.find(
      (known) => known.platformKey === platformKey && known.accountId === accountId,
    )
    if (login) login.id = id
    else logins.push({ id, platformKey, accountId })
  }
  const current: CurrentTask[] = []
  for (const login of logins) {
    const task = CurrentTaskFinder(tasks, articleId, login, true)
    // Two logins that have shared a row lead to the same task.
    if (!task || current.some((known) => known.task === task)) continue
    current.push({ task, standing: standingOf(task, accounts), at: instantOf(activityTime(task)) })
  }
  return current.toSorted(
    (a, b) => STANDINGS.indexOf(a.standing) - STANDINGS.indexOf(b.standing) || b.at - a.at,
  )
}

function standingOf(task: ArticleTaskRow, accounts: Accounts): Standing {
  if (task.status === 'published') return 'published'
  const { key, attention } = taskStatusPresentation(task)
  if (attention || hasLostAccount(task, accounts)) return 'attention'
  return key === 'pending' || key === 'publishing' || key === 'reviewing' ? 'active' : 'muted'
}
