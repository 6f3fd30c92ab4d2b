import { Navigate, useParams } from 'react-router'
import { getSessionUser } from '../../../session/session-store.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { MissingReport } from '../shared/report/report-page.tsx'
import { loadTaskReport } from './load-task-report.ts'
import { TaskReportView } from './TaskReportView.tsx'

/** The report of one monitoring task, as its owner sees it. */
export function MonitorDetailPage() {
  const { taskId = '' } = useParams()
  const isClient = getSessionUser()?.role === 'client'
  const report = useResource(`monitor report ${taskId}`, () => loadTaskReport(taskId), {
    failure: '任务不存在或加载失败',
    enabled: !isClient,
  })

  if (isClient) return <Navigate to="/monitor" replace />
  if (report.data) return <TaskReportView report={report.data} reading={report} />
  return (
    <MissingReport
      reading={report}
      loadingText="加载监控详情…"
      listPath="/monitor"
      backText="返回监控列表"
    />
  )
}
