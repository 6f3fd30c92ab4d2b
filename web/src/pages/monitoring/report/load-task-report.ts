import { ConsoleApi } from '../../../api/index.ts'
import { readMonitorJob, readMonitorTask } from '../../../contracts/monitoring/monitor-records.ts'
import { readMonitorReport } from '../../../contracts/monitoring/monitor-report.ts'
import { ensure, listFromReply } from '../../../contracts/readers.ts'

export type TaskReport = Awaited<ReturnType<typeof loadTaskReport>>

export async function loadTaskReport(taskId: string) {
  const [task, jobs, report] = await Promise.all([
    ConsoleApi.getMonitor(taskId).then(readMonitorTask),
    ConsoleApi.monitorJobs(taskId),
    ConsoleApi.monitorReport(taskId),
  ])
  ensure(task.id !== '', '任务不存在或加载失败')
  return {
    task,
    jobs: listFromReply(jobs).map(readMonitorJob),
    ...readMonitorReport(report),
    /** Tells one reading from the next. */
    readAt: performance.now(),
  }
}
