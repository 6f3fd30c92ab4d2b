import type { PlatformAccountRecord } from '../../../contracts/media/platform-account.ts'
import { isTaskArchived, isTaskDeleted } from '../../../contracts/publishing/publishing-task.ts'
import { groupBy } from '../../../domain/group-by.ts'
import type { RecordIndexRow } from '../data/list-indexes.ts'
import type { Observations } from '../data/local-tasks.ts'
import { localObservationOverlay } from '../tasks/local-observation.ts'
import { hasLostAccount } from '../tasks/task-status.ts'
import { activityTime, instantOf } from '../tasks/task-times.ts'

export type RecordTab =
  | 'pending'
  | 'publishing'
  | 'attention'
  | 'published'
  | 'cancelled'
  | 'deleted'
  | 'archived'

interface TabEntry {
  key: RecordTab
  label: string
  empty: string
  /** The latest comes first. Without one, the record's last activity counts. */
  sortTime?: (row: RecordIndexRow) => string | undefined
}

export const RECORD_TABS: readonly TabEntry[] = [
  { key: 'pending', label: '待发布', empty: '暂无待发布任务', sortTime: (row) => row.scheduledAt },
  {
    key: 'publishing',
    label: '发布中',
    empty: '暂无正在发布的任务',
    sortTime: (row) => row.updatedAt,
  },
  { key: 'attention', label: '需要你操作', empty: '暂无需要处理的任务' },
  { key: 'published', label: '已发布', empty: '暂无已发布内容' },
  { key: 'cancelled', label: '已取消', empty: '暂无已取消记录' },
  {
    key: 'deleted',
    label: '已删除',
    empty: '暂无已删除记录',
    sortTime: (row) => row.manualResult?.disposition?.deletedAt,
  },
  { key: 'archived', label: '已归档', empty: '暂无归档记录', sortTime: (row) => row.archivedAt },
]

type RecordGroups = ReadonlyMap<RecordTab, RecordIndexRow[]>

/** A tab without records has no entry. */
export function groupRecordsByTab(
  rows: readonly RecordIndexRow[],
  accounts: readonly PlatformAccountRecord[],
  observations: Observations,
): RecordGroups {
  return groupBy(rows, (row): RecordTab => {
    if (isTaskArchived(row)) return 'archived'
    if (isTaskDeleted(row)) return 'deleted'
    if (row.status === 'cancelled') return 'cancelled'
    const { key, attention } = localObservationOverlay(row, accounts, observations.get(row.id))
    if (attention || hasLostAccount(row, accounts)) return 'attention'
    return key === 'published' || key === 'pending' ? key : 'publishing'
  })
}

export function sortRecords(
  rows: readonly RecordIndexRow[],
  { sortTime }: TabEntry,
): RecordIndexRow[] {
  return rows
    .map((row) => ({ row, at: instantOf(sortTime?.(row) || activityTime(row)) }))
    .toSorted((a, b) => b.at - a.at)
    .map(({ row }) => row)
}

const BY_URGENCY: readonly RecordTab[] = [
  'attention',
  'published',
  'publishing',
  'pending',
  'archived',
  'cancelled',
]

/** What is shown until the user picks a tab. */
export function mostUrgentTab(groups: RecordGroups): RecordTab {
  return BY_URGENCY.find((tab) => groups.has(tab)) ?? 'published'
}
