import { isRecord, oneOf } from '#bridge/shapes.ts'
import { isInstant, listOf, membersOf } from '../../core/foreign-data.ts'
import type { Claim } from '../journal/journal-record.ts'
import type { PublishingContext } from '../publishing-context.ts'

/** A task as the service lists it. */
export type TaskRow = ReturnType<typeof readTaskRow>

export const isTaskStatus = oneOf([
  'queued',
  'running',
  'submitting',
  'published',
  'failed',
  'cancelled',
  'uncertain',
])

/** The owner's tasks that the query selects. */
export async function loadTaskRows(
  context: PublishingContext,
  query: Record<string, string>,
): Promise<TaskRow[]> {
  const reply = await context.request(
    `/desktop/publish-tasks?${new URLSearchParams(query).toString()}`,
  )
  context.assertCurrent()
  const rows = listOf(membersOf(reply).tasks)
  return rows
    .filter(isRecord)
    .map(readTaskRow)
    .filter(({ userId }) => userId === context.ownerId)
}

export async function findTaskRow(
  context: PublishingContext,
  taskId: string,
): Promise<TaskRow | undefined> {
  const rows = await loadTaskRows(context, { taskId })
  return rows.find(({ id }) => id === taskId)
}

/** Whether the service still shows the account as bound and signed in, in the given row if there is one. */
export async function isAccountActive(
  context: PublishingContext,
  account: { accountId: string; platformKey: string; platformAccountId?: string },
): Promise<boolean> {
  const reply = await context.request('/platform-accounts')
  const accounts = listOf(reply)
  return accounts
    .filter(isRecord)
    .some(
      ({ id, accountId, platformKey, bound, status }) =>
        (account.platformAccountId ?? id) === id &&
        accountId === account.accountId &&
        platformKey === account.platformKey &&
        bound === true &&
        status === 'active',
    )
}

/**
 * Whether this login, or another of its name, has a task of the same title, too: its post would pass for the
 * row's. Two accounts may share a nickname.
 */
export async function hasNamesake(
  context: PublishingContext,
  { id, platformKey, title }: TaskRow,
  { accountId, accountName }: { accountId: string; accountName: string },
): Promise<boolean> {
  const rows = await loadTaskRows(context, { platformKey })
  return rows
    .filter((other) => other.id !== id && other.title === title && other.status !== 'cancelled')
    .some((other) => other.accountId === accountId || other.accountName === accountName)
}

/** Whether the row is still the attempt that was claimed, for the same account and title. */
export function matchesClaim(row: TaskRow, { attempt, task }: Claim): boolean {
  return (
    row.attempt === attempt &&
    row.accountId === task.accountId &&
    row.platformAccountId === task.platformAccountId &&
    row.platformKey === task.platformKey &&
    row.title === task.title
  )
}

/** The service has put the task back because its lease ran out; only this text tells. */
export function isInterruptedRequeue({ status, error }: TaskRow): boolean {
  return status === 'queued' && error === '执行已中断，等待重新领取'
}

export function isSettledByHand({ cancelRequested, manualResult }: TaskRow): boolean {
  return cancelRequested || manualResult !== undefined
}

/** The last thing that happened to the task is its owner's word that the platform is reviewing it. */
export function isManualReviewing(row: TaskRow, ownerId: string): boolean {
  const { result, confirmedBy, confirmedAt } = row.manualResult ?? {}
  return (
    row.status === 'uncertain' &&
    result === 'reviewing' &&
    confirmedBy === ownerId &&
    isInstant(confirmedAt) &&
    confirmedAt === row.updatedAt
  )
}

export function readTaskRow(row: Record<string, unknown>) {
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const { manualResult } = row
  return {
    id: text(row.id),
    userId: text(row.userId),
    /** What is no number equals no attempt. */
    attempt: typeof row.attempt === 'number' ? row.attempt : Number.NaN,
    status: text(row.status),
    error: text(row.error),
    createdAt: text(row.createdAt),
    updatedAt: text(row.updatedAt),
    publishedUrl: text(row.publishedUrl),
    verification: text(row.verification),
    archivedAt: text(row.archivedAt),
    cancelRequested: Boolean(row.cancelRequested),
    // One of a form that we don't know is a person's word all the same.
    manualResult: isRecord(manualResult) ? manualResult : manualResult ? {} : undefined,
    accountId: text(row.accountId),
    accountName: text(row.accountName),
    platformAccountId: text(row.platformAccountId),
    platformKey: text(row.platformKey),
    title: text(row.title),
    articleId: text(row.articleId),
    imagePolicy: row.imagePolicy,
    publicationProtocol: row.publicationProtocol,
    douyinMusic: row.douyinMusic,
    douyinMediaKind: row.douyinMediaKind,
  }
}
