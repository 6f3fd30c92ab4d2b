import { beijingDay, fromBeijingFields } from '../../../domain/time/beijing-time.ts'
import type { RecordIndexRow } from '../data/list-indexes.ts'
import { activityTime, instantOf } from '../tasks/task-times.ts'

/** An empty member lets all pass. The days are Beijing's, and both count. */
export const NO_FILTER = {
  title: '',
  platformKey: '',
  platformAccountId: '',
  startDate: '',
  endDate: '',
}

export type RecordFilter = typeof NO_FILTER

/** By all but the title, which index rows don't have. */
export function filterRecords(
  rows: readonly RecordIndexRow[],
  filter: RecordFilter,
): RecordIndexRow[] {
  const { platformKey, platformAccountId, startDate, endDate } = filter
  const from = instantOf(fromBeijingFields(startDate))
  const until = instantOf(fromBeijingFields(endDate, '23:59:59.999')) || Infinity
  const isInDays = (row: RecordIndexRow) => {
    const at = instantOf(activityTime(row))
    return from <= at && at <= until
  }
  return rows.filter(
    (row) =>
      (!platformKey || row.platformKey === platformKey) &&
      (!platformAccountId || row.platformAccountId === platformAccountId) &&
      ((!startDate && !endDate) || isInDays(row)),
  )
}

export function matchesTitle(title: string, query: string): boolean {
  return fold(title).includes(fold(query.trim()))
}

const fold = (text: string) => text.normalize('NFC').toLowerCase()

export function quickDates() {
  const days = (label: string, first: number, last: number) => ({
    label,
    startDate: beijingDay(first),
    endDate: beijingDay(last),
  })
  return [
    { label: '全部', startDate: '', endDate: '' },
    days('今天', 0, 0),
    days('昨天', -1, -1),
    days('近 7 天', -6, 0),
    days('近 30 天', -29, 0),
  ]
}
