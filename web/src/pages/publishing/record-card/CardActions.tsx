import { isTaskAccountBound } from '../../../features/platform-accounts/account-tasks.ts'
import { usePublishingQueue } from '../../../features/publishing-queue/publishing-queue.tsx'
import { desktopBridge } from '../../../session/bridge.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { isQueueIdle, supportsReceiptRecovery } from '../review/review-rules.ts'
import { canReschedule, hasEndedUnsent } from '../tasks/task-status.ts'
import type { CardProps } from './PublicationRecordCard.tsx'

interface CardAction {
  label: string
  offered: boolean
  blocked?: boolean
  tooltip?: string
  run: () => void
}

/** What can be done with a task that still holds its article. */
export function CardActions({ task, accounts, disabled, commands }: CardProps) {
  const queue = usePublishingQueue()
  const publishing = desktopBridge()?.publishing
  const { open } = commands
  const { status, id: taskId, articleId } = task

  const isBound = isTaskAccountBound(task, accounts)
  const isQueued = status === 'queued'
  const { activeTask, waitingTasks = [] } = queue.state ?? {}
  const isInQueue = [activeTask, ...waitingTasks].some((inHand) => inHand?.taskId === taskId)
  const mustReview = queue.state?.reviewRequired ?? getSessionUser()?.manualPublishConfirm === true
  const canReview =
    (isQueued && isBound) ||
    status === 'running' ||
    status === 'uncertain' ||
    (status === 'submitting' && supportsReceiptRecovery(task.platformKey))

  const actions: CardAction[] = [
    {
      label: status === 'published' ? '补充文章链接' : '确认发布结果',
      offered:
        hasEndedUnsent(task) || status === 'uncertain' || task.verification === 'user-confirmed',
      run: () => open({ kind: 'manual-result', task }),
    },
    {
      label: '自动执行此任务',
      offered: isQueued && !mustReview && publishing?.singleTaskAutomaticSubmission === true,
      blocked: !isQueueIdle(queue) || !isBound,
      tooltip: queue.state?.enabled ? '请先停止自动托管队列，再单独执行此任务' : undefined,
      run: () => open({ kind: 'review', taskId, articleId, automatic: true }),
    },
    {
      label: '重新设置标题',
      offered: task.platformKey === 'xiaohongshu' && hasEndedUnsent(task),
      run: () => commands.resetXiaohongshuTitle(task),
    },
    {
      label: isInQueue ? '本机队列执行中' : '本机审核 / 恢复',
      offered: publishing !== undefined && canReview,
      blocked: isInQueue,
      run: () => open({ kind: 'review', taskId, articleId }),
    },
    {
      label: '从头重新处理',
      offered: hasEndedUnsent(task) || (status === 'uncertain' && !publishing?.retry),
      blocked: isInQueue,
      run: () => open({ kind: 'recovery', task }),
    },
    {
      label: '修改排期',
      offered: canReschedule(task),
      blocked: !isBound,
      run: () => open({ kind: 'reschedule', task }),
    },
    {
      label: '立即执行',
      offered: isQueued && task.mode === 'scheduled',
      blocked: !isBound,
      run: () => commands.runNow(task),
    },
  ]

  return actions
    .filter(({ offered }) => offered)
    .map(({ label, blocked, tooltip, run }) => (
      <Button key={label} title={tooltip} disabled={disabled || blocked} onClick={run}>
        {label}
      </Button>
    ))
}
