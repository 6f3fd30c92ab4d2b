import type { ReactNode } from 'react'
import { Link } from 'react-router'
import type { WebsiteTask } from '../../../contracts/website/article-task.ts'
import { classNames } from '../../../ui/class-names.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { describeTaskSchedule, formatNextRun } from './task-schedule.ts'

/** Failures that go away when some articles leave the website. */
const SITE_FULL = /超出单次发布上限|官网页面过大|从官网撤下/u

interface WebsiteTaskRowProps {
  task: WebsiteTask
  locked: boolean
  onToggle: () => void
  onEdit: () => void
  onDelete: () => void
  /** Stands under the row. */
  children: ReactNode
}

export function WebsiteTaskRow({
  task,
  locked,
  onToggle,
  onEdit,
  onDelete,
  children,
}: WebsiteTaskRowProps) {
  const { name, enabled, needsReview, lastError, lastStatus, lastCreditCost, lastCreditBalance } =
    task
  const isCommand = task.sourceType === 'command'
  const isRunning = lastStatus === 'running'
  const wasCharged = lastStatus === 'success' && (lastCreditCost > 0 || lastCreditBalance > 0)

  return (
    <li
      data-task-id={task.id}
      className={classNames('flex-wrap', (needsReview || task.pricePause) && 'is-attention')}
    >
      <div className="grid min-w-0 flex-1 grid-cols-1 gap-0.5">
        <div className="flex items-center gap-2">
          <b className="truncate" title={name}>
            {name}
          </b>
          <Chip>{isCommand ? '指令生成' : '快速生成'}</Chip>
          {isRunning && <Chip tone="running">执行中</Chip>}
        </div>
        <p className="soft dense truncate" title={isCommand ? undefined : task.promptText}>
          {isCommand ? task.commandTemplateName || '指令已失效' : task.promptText}
        </p>
        <p className="muted cap num flex flex-wrap gap-x-3">
          <span>成功 {task.totalSuccessCount} 篇</span>
          <span>失败 {task.totalFailedCount} 篇</span>
          {wasCharged && (
            <span>{`上次扣除 ${lastCreditCost} 算力，余额 ${lastCreditBalance}`}</span>
          )}
        </p>
        {lastError && (
          <p className="dense truncate text-danger" title={lastError}>
            {lastError}
          </p>
        )}
        {SITE_FULL.test(lastError) && (
          <Link className="dense justify-self-start" to="/generation/articles?state=website">
            打开文章库撤下部分官网资讯
          </Link>
        )}
      </div>
      <div className="num ml-4 w-48 flex-none">
        <p className={needsReview ? 'text-warning' : undefined}>
          {needsReview ? '需要重新编辑' : describeTaskSchedule(task)}
        </p>
        <p className="muted cap">
          {`下次：${enabled ? formatNextRun(task.nextRunAt) : '已停用'} · 每次 ${task.articleCount} 篇`}
        </p>
      </div>
      <div className="vyr-row-actions">
        <IconButton
          icon="power"
          className={enabled ? 'enabled:bg-success-soft enabled:text-success' : undefined}
          label={`${enabled ? '停用' : '启用'} ${name}`}
          disabled={locked || isRunning || needsReview}
          onClick={onToggle}
        />
        <IconButton
          icon="pencil"
          label={`编辑 ${name}`}
          disabled={locked || isRunning}
          onClick={onEdit}
        />
        <IconButton
          icon="trash-2"
          label={`删除 ${name}`}
          disabled={locked || isRunning}
          onClick={onDelete}
        />
      </div>
      {children}
    </li>
  )
}
