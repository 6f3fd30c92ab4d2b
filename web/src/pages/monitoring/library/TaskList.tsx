import { Link } from 'react-router'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import type { MonitorLibrary } from './use-monitor-library.ts'

export function TaskList({ library }: { library: MonitorLibrary }) {
  const { overview } = library
  const tasks = overview.data?.tasks ?? []
  const list = useFilteredPaging(tasks, ({ brandName, brandDomain }) => [brandName, brandDomain])
  return (
    <Card
      data-monitor-task-list
      title={`监控任务 (${overview.data ? tasks.length : '—'})`}
      description="列表可直接改品牌名/网址；历史回执 mentioned 不变，展示按新品牌匹配"
      actions={
        tasks.length > 0 && (
          <SearchBox
            compact
            className="w-56"
            placeholder="搜索监控任务名称或网址"
            {...list.search}
          />
        )
      }
    >
      {overview.loading && <ListSkeleton count={1} />}
      {overview.data && list.items.length === 0 && (
        <p className="vyr-card-body muted">
          {tasks.length > 0
            ? '没有匹配的监控任务'
            : '暂无监控任务；提交桌面端时会按品牌设置自动创建'}
        </p>
      )}
      <ul className="vyr-rows">
        {list.items.map((task) => (
          <li
            key={task.id}
            className={task.id === library.taskId ? 'is-selected' : undefined}
            aria-current={task.id === library.taskId}
            data-monitor-task={task.id}
          >
            <p className="min-w-0 flex-1 wrap-anywhere">
              <b className="mr-3">{task.brandName}</b>
              <span className="dense muted">
                {task.brandDomain || '未填网址'} · v{task.version}
              </span>
            </p>
            <div className="vyr-row-actions">
              <Button
                small
                kind="quiet"
                aria-label={`编辑 ${task.brandName}`}
                disabled={library.busy || overview.locked}
                onClick={() => library.setEditedTask(task)}
              >
                编辑
              </Button>
              <Link className="vyr-btn-quiet is-s" to={`/monitor/${encodeURIComponent(task.id)}`}>
                详情
              </Link>
            </div>
          </li>
        ))}
      </ul>
      <PagerBar compact label="监控任务分页" unit="个任务" {...list.pager} />
    </Card>
  )
}
