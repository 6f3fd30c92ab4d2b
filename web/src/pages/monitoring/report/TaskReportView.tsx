import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { Link, useLocation, useSearchParams } from 'react-router'
import { Button } from '../../../ui/controls/Button.tsx'
import { downloadFile } from '../../../ui/files/download-file.ts'
import { useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { BackLink } from '../../../ui/layout/BackLink.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { OptimizationSuggestionsPanel } from '../optimization/OptimizationSuggestionsPanel.tsx'
import type { TaskReport } from './load-task-report.ts'
import { filterRows } from './report-filter.ts'
import { ReportDialogs, type ReportDialog } from './ReportDialogs.tsx'
import { ReportFilters } from './ReportFilters.tsx'
import { ReportResults } from './ReportResults.tsx'
import { reportSubtitle, ReportSummary } from './ReportSummary.tsx'
import { monitorResultsCsv } from './results-csv.ts'

interface TaskReportViewProps {
  report: TaskReport
  reading: Pick<Resource<TaskReport>, 'error' | 'locked' | 'reload'>
}

export function TaskReportView({ report, reading }: TaskReportViewProps) {
  const { task, jobs, figures } = report
  const [query] = useSearchParams()
  const [filter, setFilter] = useState({
    engine: 'all',
    keywordId: query.get('keyword') ?? '',
    search: '',
  })
  const [dialog, setDialog] = useState<ReportDialog>()
  const action = useAction([reading])
  // A key or a click shows at once; the lists of a long report follow.
  const applied = useDeferredValue(filter)
  const rows = useMemo(() => filterRows(report.rows, jobs, applied), [report.rows, jobs, applied])

  const openClean = (kind: 'share' | 'edit') => {
    action.dismiss()
    setDialog({ kind })
  }
  const exportCsv = () =>
    void action.run('导出失败', async () => {
      if (rows.length === 0) throw new Error('暂无数据可导出')
      const type = 'text/csv;charset=utf-8'
      downloadFile('VYR-监控结果.csv', new Blob([monitorResultsCsv(rows)], { type }))
    })
  const shownDialog = dialog && withFreshRows(dialog, report)

  return (
    <>
      <PageHeader
        topic={<BackLink to="/monitor">返回</BackLink>}
        title={task.brandName}
        description={reportSubtitle(task.brandDomain, report.lastRunAt)}
        actions={
          <>
            <Button icon="pencil" disabled={reading.locked} onClick={() => openClean('edit')}>
              编辑品牌
            </Button>
            <Button icon="download" onClick={exportCsv}>
              导出CSV
            </Button>
            <Button kind="primary" icon="link-2" onClick={() => openClean('share')}>
              分享报告
            </Button>
          </>
        }
      />
      <InlineMessage {...action.message} />
      <InlineMessage ok={false} text={reading.error} />
      <ReportSummary
        figures={figures}
        competitors={
          <Link
            className="text-current no-underline -outline-offset-2 hover:bg-hover"
            to="/competitors"
          >
            <Stat
              label="竞品分析"
              value={figures.competitorCount}
              note={<span className="text-accent">点击进入竞品库</span>}
            />
          </Link>
        }
      />
      <ReportFilters jobs={jobs} filter={filter} onChange={setFilter} />
      <Suggestions report={report} engine={applied.engine} keywordId={applied.keywordId} />
      <ReportResults
        report={report}
        filter={applied}
        rows={rows}
        locked={reading.locked}
        reloading={reading.locked && !reading.error}
        onReload={reading.reload}
        onOpen={(kind, chosen) => setDialog({ kind, rows: chosen })}
      />
      {shownDialog && (
        <ReportDialogs
          dialog={shownDialog}
          task={task}
          action={action}
          reading={reading}
          onChange={setDialog}
        />
      )}
    </>
  )
}

/** A deletion whose answer was lost has still happened: the next reading tells. */
function withFreshRows(dialog: ReportDialog, report: TaskReport): ReportDialog | undefined {
  if (!('rows' in dialog)) return dialog
  const rows = dialog.rows.flatMap(({ id }) => report.rows.find((row) => row.id === id) ?? [])
  return rows.length > 0 ? { ...dialog, rows } : undefined
}

function Suggestions({
  report,
  ...filter
}: {
  report: TaskReport
  engine: string
  keywordId: string
}) {
  const { hash } = useLocation()
  const anchor = useRef<HTMLDivElement>(null)
  // The browser looked for the anchor before the report was there.
  useEffect(() => {
    if (hash === '#optimization') anchor.current?.scrollIntoView()
  }, [hash])
  const { task, jobs, rows, readAt } = report
  return (
    <div ref={anchor} id="optimization" className="grid grid-cols-1 gap-4">
      <OptimizationSuggestionsPanel
        readAt={readAt}
        task={task}
        jobs={jobs}
        rows={rows}
        {...filter}
      />
    </div>
  )
}
