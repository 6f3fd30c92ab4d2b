import { Link } from 'react-router'
import {
  isTaskArchived,
  isTaskDeleted,
  isTaskReleased,
  type PublishTaskRecord,
} from '../../../contracts/publishing/publishing-task.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { useCopied } from '../../../ui/hooks/use-copied.ts'
import { platformManagerAccess } from '../recovery/platform-pages.ts'
import { isInterrupted } from '../tasks/task-status.ts'
import { TaskActionsPanel } from '../tasks/TaskActionsPanel.tsx'
import { RecheckChip } from './AfterPublication.tsx'
import { CardActions } from './CardActions.tsx'
import type { CardProps } from './PublicationRecordCard.tsx'

const COPIED_MS = 2000

/** A task that has stopped shows one way on, and that way only looks. All else folds away. */
export function CardFooter(props: CardProps) {
  const { task, accounts, disabled, commands } = props
  const isPublished = task.status === 'published'
  const needsRecovery = isInterrupted(task) && !isTaskArchived(task)
  const mayHaveTraces =
    task.status !== 'queued' && task.status !== 'running' && !isTaskDeleted(task)
  const access = mayHaveTraces ? platformManagerAccess(task, accounts) : undefined
  const actions = (
    <>
      {!isTaskArchived(task) && !isTaskReleased(task) && <CardActions {...props} />}
      <TaskActionsPanel
        task={task}
        disabled={disabled}
        onChoose={(action) => commands.open({ kind: 'task-action', task, action })}
      />
    </>
  )

  return (
    <>
      <footer className="vyr-actions">
        {task.publishedUrl && <PublicLink task={task} />}
        {needsRecovery && (
          <Button
            kind="primary"
            disabled={disabled}
            onClick={() => commands.open({ kind: 'recovery', task, openImmediately: true })}
          >
            {task.status === 'uncertain' ? '核对已有投稿' : '继续处理'}
          </Button>
        )}
        {access?.visible && (
          <Button
            kind={isPublished ? 'quiet' : 'secondary'}
            icon={isPublished ? undefined : 'external-link'}
            disabled={disabled || !access.account}
            onClick={() => commands.openPlatformManager(task)}
          >
            查看平台后台
          </Button>
        )}
        {isPublished && <RecheckChip task={task} />}
        {needsRecovery ? (
          <details className="vyr-publish-more">
            <summary>其他操作</summary>
            <div className="vyr-actions">{actions}</div>
          </details>
        ) : (
          actions
        )}
      </footer>
      {access?.message && (
        <p className="cap muted">
          {access.message}
          {access.visible && <Link to="/platform-accounts">账号授权</Link>}
        </p>
      )}
    </>
  )
}

function PublicLink({ task }: { task: PublishTaskRecord }) {
  const { copied, copy } = useCopied(COPIED_MS)
  const label = task.douyinMediaKind === 'video' ? '打开视频链接' : '打开文章链接'
  return (
    <>
      <a
        className="vyr-btn-primary is-soft"
        href={task.publishedUrl}
        target="_blank"
        rel="noopener noreferrer"
      >
        <Icon name="external-link" />
        {task.platformKey === 'xiaohongshu' ? '查看已登记的笔记地址' : label}
      </a>
      <Button icon={copied?.ok ? 'check' : 'copy'} onClick={() => copy(task.publishedUrl)}>
        {copied?.ok ? '已复制链接' : '复制链接'}
      </Button>
    </>
  )
}
