import { useMemo, useState } from 'react'
import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar, useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { groupResultsByRun } from '../shared/report/report-rows.ts'
import type { TaskReport } from './load-task-report.ts'
import type { ReportFilter } from './report-filter.ts'
import { ResultGroupCard, type RowsDialog } from './ResultGroupCard.tsx'

interface ReportResultsProps {
  report: TaskReport
  filter: ReportFilter
  /** What the filter has left. */
  rows: readonly MonitorResultRow[]
  locked: boolean
  reloading: boolean
  onReload: () => void
  onOpen: (dialog: RowsDialog, rows: MonitorResultRow[]) => void
}

export function ReportResults({
  report,
  filter,
  rows,
  locked,
  reloading,
  onReload,
  onOpen,
}: ReportResultsProps) {
  const groups = useMemo(() => groupResultsByRun(rows), [rows])
  const paging = useLocalPaging(groups, JSON.stringify(filter))
  const [expanded, setExpanded] = useState<string[]>([])
  return (
    <Card
      title={`监控结果 (${groups.length})`}
      actions={
        <Button kind="quiet" icon="refresh-cw" busy={reloading} onClick={onReload}>
          刷新
        </Button>
      }
    >
      {groups.length === 0 && (
        <EmptyState
          icon="search"
          text={report.rows.length > 0 ? '没有匹配的监控结果' : '暂无监控数据，请执行监控'}
        />
      )}
      <ul>
        {paging.items.map((group) => (
          <ResultGroupCard
            key={group.id}
            group={group}
            brandName={report.task.brandName}
            expanded={expanded.includes(group.id)}
            locked={locked}
            onToggle={() => setExpanded(toggleGroupSelection(expanded, [group.id]))}
            onOpen={onOpen}
          />
        ))}
      </ul>
      <PagerBar {...paging.pager} label="监控结果分页" unit="组结果" />
    </Card>
  )
}
