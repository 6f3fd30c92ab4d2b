import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { DesktopJob } from './desktop-job.ts'
import { EngineSessions } from './EngineSessions.tsx'
import { JobDetail } from './job/JobDetail.tsx'
import { JobList } from './JobList.tsx'
import { SourceCard } from './SourceCard.tsx'
import { useExecutor, type Executor } from './use-executor.ts'

/** Runs the service's monitoring jobs in the AI engines, with the logins of this computer. */
export function DesktopMonitorExecutor() {
  const executor = useExecutor()
  const { job } = executor
  const error = executor.error || (executor.facet ? '' : executor.needsDesktop)
  return (
    <div className="contents" data-monitor-desktop>
      <PageHeader
        title={`${executor.brandMark}监控`}
        description="从网页端同步监控任务，在本机打开 AI 引擎执行，并把结果回传网页端。"
        actions={
          <Button
            icon="refresh-cw"
            disabled={executor.loading || executor.acting}
            onClick={executor.refresh}
          >
            刷新任务
          </Button>
        }
      />
      <SourceCard executor={executor} />
      <EngineSessions executor={executor} />
      <SchedulerLine executor={executor} />
      {/* Sticky, because the button that failed may stand a screen further down. */}
      {error && (
        <Note
          tone="danger"
          role="alert"
          className="sticky top-[calc(var(--notice)+8px)] bottom-2 z-(--z-sticky)"
        >
          {error}
        </Note>
      )}
      <EvaluationHint jobs={executor.jobs} />
      <div className="vyr-split">
        <JobList executor={executor} />
        <Card data-monitor-job-detail>
          {job ? (
            <JobDetail key={job.id} executor={executor} job={job} />
          ) : (
            <EmptyState icon="monitor" text="请选择提问词执行任务" />
          )}
        </Card>
      </div>
    </div>
  )
}

function SchedulerLine({ executor: { scheduler, select } }: { executor: Executor }) {
  if (!scheduler?.running && !scheduler?.error) return null
  return (
    <Note tone={scheduler.error ? 'warning' : 'neutral'} role="status">
      <div className="vyr-actions justify-between">
        {scheduler.error || '每日监控正在自动执行；可以在任务列表查看进度。'}
        {scheduler.activeJobId && (
          <Button small className="-my-1" onClick={() => select(scheduler.activeJobId)}>
            查看当前任务
          </Button>
        )}
      </div>
    </Note>
  )
}

function EvaluationHint({ jobs }: { jobs: readonly DesktopJob[] }) {
  const waiting = jobs.filter(({ isEvaluation, status }) => isEvaluation && status === 'queued')
  if (waiting.length === 0) return null
  const tasks = new Set(waiting.map(({ taskId }) => taskId))
  return (
    <Note data-monitor-evaluation-hint>
      {`有 ${waiting.length} 道待执行的品牌诊断问题（${tasks.size} 个诊断任务）：电脑空闲且至少一个所需引擎可用时会自动开始；若有到期定时监控会先做监控。也可在下方选中任务后，点「按所选引擎执行队列」手动执行。`}
    </Note>
  )
}
