import { useState } from 'react'
import type { WebsiteTask } from '../../../contracts/website/article-task.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { PriceConfirmation } from './PriceConfirmation.tsx'
import { useWebsiteTasks, type WebsiteTasks } from './use-website-tasks.ts'
import { WebsiteTaskDialog } from './WebsiteTaskDialog.tsx'
import { WebsiteTaskRow } from './WebsiteTaskRow.tsx'

interface WebsiteTasksProps {
  tick: number
  disabled: boolean
}

/** An unconfirmed write belongs to its user, so another one gets a new panel. */
export function WebsiteTasksTab(props: WebsiteTasksProps) {
  return <WebsiteTasksPanel key={useSessionIdentity()} {...props} />
}

function WebsiteTasksPanel({ tick, disabled }: WebsiteTasksProps) {
  const workspace = useWebsiteTasks(tick)
  const { tasks, options, action, pending, edit, deleting, enabling } = workspace
  const locked = disabled || action.busy || pending !== undefined || enabling !== undefined
  const canCreate = !locked && !tasks.loading && !tasks.error && options.data !== undefined
  const loadError = { text: tasks.error || options.error, ok: false, onReadAgain: workspace.reload }
  const message = tasks.error || !action.message.text ? loadError : action.message
  const create = () => workspace.openDialog()

  return (
    <Card
      data-website-tasks
      title="官网定时生文"
      description="自动生成文章并同步到企业动态"
      actions={
        <Button soft kind="primary" icon="plus" disabled={!canCreate} onClick={create}>
          新建任务
        </Button>
      }
    >
      <div className="sticky top-(--notice) z-(--z-sticky) grid gap-2 border-b border-line bg-card px-5 py-2 empty:hidden">
        {!edit && <InlineMessage {...message} />}
        {pending && !edit && (
          <Note tone="warning" role="status">
            上次操作结果尚未确认。
            <Button small disabled={action.busy} onClick={workspace.retry}>
              重试原请求
            </Button>
          </Note>
        )}
      </div>
      <Figures tasks={tasks.data} />
      <TaskList workspace={workspace} locked={locked} />
      {tasks.loading && <EmptyState loading text="加载中…" />}
      {!tasks.loading && !tasks.data?.length && (
        <EmptyState
          icon="calendar-clock"
          failed={tasks.error !== ''}
          text={tasks.error ? '任务读取失败' : '暂无定时生文任务'}
        >
          {!tasks.error && (
            <Button disabled={!canCreate} onClick={create}>
              创建第一个任务
            </Button>
          )}
        </EmptyState>
      )}
      {deleting && !pending && !tasks.locked && (
        <ConfirmDialog
          danger
          title="删除任务"
          message={`确定删除“${deleting.name}”吗？已生成的企业动态不会被删除。`}
          confirmLabel="确认删除"
          onCancel={workspace.cancelDeletion}
          onConfirm={() => workspace.remove(deleting)}
        />
      )}
      {edit && (
        <WebsiteTaskDialog
          workspace={workspace}
          edit={edit}
          pendingPrice={pending?.kind === 'save' ? pending.body.expectedUnitCost : undefined}
        />
      )}
    </Card>
  )
}

function Figures({ tasks }: { tasks: WebsiteTask[] | undefined }) {
  return (
    <div className="vyr-figures border-b border-line">
      <Stat label="任务总数" value={tasks?.length} />
      <Stat label="启用中" value={tasks?.filter(({ enabled }) => enabled).length} />
      <Stat
        label="成功总数"
        value={tasks?.reduce((sum, task) => sum + task.totalSuccessCount, 0)}
      />
    </div>
  )
}

function TaskList({ workspace, locked }: { workspace: WebsiteTasks; locked: boolean }) {
  const { tasks, action, pending, enabling } = workspace
  const all = tasks.data ?? []
  const [source, setSource] = useState('all')
  const { items, search, pager } = useFilteredPaging(
    all.filter(({ sourceType }) => source === 'all' || sourceType === source),
    ({ name, promptText, commandTemplateName }) => [name, promptText, commandTemplateName],
    source,
  )
  const confirmation = enabling && (
    <PriceConfirmation
      task={enabling}
      disabled={action.busy || pending !== undefined}
      onCancel={() => workspace.askToEnable(undefined)}
      onConfirm={(unitCost) => workspace.enable(enabling, unitCost)}
    />
  )
  // It locks the tab, so it has to stay within reach when a search or a poll takes its row away.
  const isOrphaned = enabling && !items.some(({ id }) => id === enabling.id)

  return (
    <>
      {all.length > 0 && (
        <div className="vyr-card-head">
          <SearchBox className="w-72" placeholder="搜索任务名称、指令或提示词" {...search} />
          <Select
            aria-label="生成方式"
            value={source}
            onChange={({ target }) => setSource(target.value)}
          >
            <option value="all">全部方式</option>
            <option value="command">指令生成</option>
            <option value="custom">快速生成</option>
          </Select>
        </div>
      )}
      {isOrphaned && <div className="vyr-card-body">{confirmation}</div>}
      {all.length > 0 && items.length === 0 && (
        <EmptyState icon="search" text="没有匹配的定时生文任务" />
      )}
      <ul className="vyr-rows is-tall">
        {items.map((task) => (
          <WebsiteTaskRow
            key={task.id}
            task={task}
            locked={locked || tasks.locked}
            onToggle={() => (task.enabled ? workspace.disable(task) : workspace.askToEnable(task))}
            onEdit={() => workspace.openDialog(task)}
            onDelete={() => workspace.askToDelete(task)}
          >
            {task.id === enabling?.id && confirmation}
          </WebsiteTaskRow>
        ))}
      </ul>
      <PagerBar label="定时生文任务分页" unit="个任务" {...pager} />
    </>
  )
}
