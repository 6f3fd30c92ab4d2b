import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { ListColumn } from '../shared/ListColumn.tsx'
import { jobBadge, type DesktopJob } from './desktop-job.ts'
import type { Executor } from './use-executor.ts'

export function JobList({ executor }: { executor: Executor }) {
  const list = useFilteredPaging(executor.jobs, ({ question, keyword, brandName }) => [
    `${question} ${keyword} ${brandName}`,
  ])
  const isUnread = executor.jobs.length === 0 && executor.isUnread
  const tasks = [...new Set(list.items.map(({ taskId }) => taskId))]
  return (
    <ListColumn
      data-monitor-jobs
      title="提问词执行任务"
      description="按品牌任务、提问词和执行时间回顾"
      search={
        <SearchBox
          compact
          className="w-full"
          placeholder="搜索任务或提问词"
          ariaLabel="搜索监控任务"
          {...list.search}
        />
      }
      pager={<PagerBar compact label="监控执行任务分页" unit="个任务" {...list.pager} />}
    >
      {/* The line above the list tells the reason, and is the one that is announced. */}
      {isUnread && (
        <EmptyState failed text="任务读取失败">
          <Button icon="refresh-cw" onClick={executor.refresh}>
            重新加载
          </Button>
        </EmptyState>
      )}
      {tasks.length === 0 && !isUnread && (
        <p className="dense muted p-2.5" role="status">
          {emptyText(executor)}
        </p>
      )}
      {tasks.map((taskId) => {
        const jobs = list.items.filter((job) => job.taskId === taskId)
        return (
          <div key={taskId} className="grid grid-cols-1 gap-0.5">
            <h3 className="cap muted px-2.5 pt-1 wrap-anywhere">
              {jobs[0]?.brandName || '监控任务'} · {jobs.length} 次任务
            </h3>
            {jobs.map((job) => (
              <button
                key={job.id}
                type="button"
                className="vyr-split-item"
                aria-pressed={job.id === executor.job?.id}
                data-monitor-job={job.id}
                onClick={() => executor.select(job.id)}
              >
                <span>
                  {job.question} {job.isEvaluation && <Chip className="is-info">品牌诊断</Chip>}
                </span>
                <small>
                  {job.brandName || job.keyword} · {statusText(job)}
                </small>
                <small className="num">
                  {job.schedule
                    ? `计划 ${localTime(job.schedule.dueAt)}`
                    : localTime(job.createdAt)}
                </small>
              </button>
            ))}
          </div>
        )
      })}
    </ListColumn>
  )
}

function emptyText({ jobs, loading, configured, source }: Executor): string {
  if (source.loading || (loading && configured)) return '正在加载任务'
  return jobs.length > 0 ? '没有匹配的监控任务' : '暂无待执行提问词任务'
}

function statusText(job: DesktopJob): string {
  const failed = job.failedEngines.length
  return failed > 0 ? `成功 ${job.completedEngines.length} · 失败 ${failed}` : jobBadge(job).label
}
