import type { PlatformAccountRecord } from '../../../contracts/media/platform-account.ts'
import { stepsUntil } from '../../../session/session-scope.ts'
import type { ArticleTaskRow } from './list-indexes.ts'

export const step = stepsUntil(new AbortController().signal)

export const onDay = (day: number) => new Date(Date.UTC(2026, 2, day)).toISOString()

/** The account of `taskRow`. */
export const ACCOUNT = {
  id: 'row',
  accountId: 'login',
  platformKey: 'zhihu',
  bound: true,
} as PlatformAccountRecord

export function taskRow(members: Partial<ArticleTaskRow> = {}): ArticleTaskRow {
  return {
    id: 'task',
    articleId: 'article',
    platformAccountId: 'row',
    platformKey: 'zhihu',
    accountId: 'login',
    accountName: '净水日记',
    status: 'uncertain',
    attempt: 1,
    createdAt: onDay(1),
    updatedAt: onDay(2),
    error: '',
    verification: '',
    ...members,
  }
}
