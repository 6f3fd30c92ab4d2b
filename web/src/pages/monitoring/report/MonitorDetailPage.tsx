import { Link, Navigate, useParams } from 'react-router'
import { getSessionUser } from '../../../session/session-store.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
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
  if (report.loading)
    return (
      <Card>
        <ListSkeleton count={6} label="加载监控详情…" />
      </Card>
    )
  return (
    <Card>
      <LoadFailure text={report.error} retryLabel="重试" onRetry={report.reload} />
      <p className="-mt-8 pb-12 text-center">
        <Link to="/monitor">返回监控列表</Link>
      </p>
    </Card>
  )
}
