import { useEffect, useState } from 'react'
import type { PublishMoment } from '../../../api/calls/publish-tasks.ts'
import { ConsoleApi } from '../../../api/index.ts'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { ensure } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
import { type Touched, useAction } from '../../../ui/hooks/use-action.ts'
import { isFuture } from '../../../features/publishing-queue/MomentFields.tsx'
import { readTask } from '../data/full-reads.ts'
import { changeTask } from '../tasks/change-task.ts'
import { expectedState } from '../tasks/task-actions.ts'
import { hasEndedUnsent, isRunning, isSubmittedStatus } from '../tasks/task-status.ts'
import { canWatchResult, openOriginalAccountPage } from './platform-pages.ts'

const LONG_WAIT_MS = 10_000
const IDENTITY = ['attempt', 'updatedAt', 'platformAccountId', 'accountId', 'platformKey'] as const

export type RecoverySteps = ReturnType<typeof useRecoverySteps>

/** Every step reads its task again first, and refuses one that has moved on. */
export function useRecoverySteps(shown: PublishTaskRecord, touches: readonly Touched[]) {
  const action = useAction(touches)
  const [progress, setProgress] = useState('')
  const [isLongWait, setLongWait] = useState(false)
  useEffect(() => {
    if (!action.busy) return
    const timer = setTimeout(() => setLongWait(true), LONG_WAIT_MS)
    return () => clearTimeout(timer)
  }, [action.busy])

  const runRecoveryStep = (
    name: string,
    work: (task: PublishTaskRecord, step: Step) => Promise<string | void> | void,
  ) =>
    void action.run(
      '操作未完成，请重试。',
      async (step) => {
        setLongWait(false)
        setProgress(name === 'retry' ? '正在重新加入队列…' : '正在核对这条任务的最新状态…')
        const task = await step(() => readTask(shown.id))
        ensure(
          task !== undefined && IDENTITY.every((member) => task[member] === shown[member]),
          '任务状态已变化，请关闭此提示，查看最新发布记录后再操作。',
        )
        return work(task, step)
      },
      name,
    )

  return {
    busy: action.busy,
    isWriting: action.running === 'retry',
    progress,
    isLongWait,
    message: action.message,
    dismiss: action.dismiss,

    open: (onWindowShown: () => void) =>
      runRecoveryStep('open', async (task, step) => {
        setProgress('正在核对原发布账号…')
        const accounts = await step(() => ConsoleApi.platformAccounts())
        const place = await openOriginalAccountPage(task, accounts, setProgress, step)
        if (place === 'window') return onWindowShown()
        const watching = canWatchResult(task)
          ? '已启动只读核验，取得匹配回执后同步；审核中继续等待。'
          : ''
        return describeOpened(task, place) + watching
      }),

    result: (onReady: () => void) => runRecoveryStep('result', onReady),

    review: (onReady: () => void) =>
      runRecoveryStep('review', async (task, step) => {
        ensure(hasEndedUnsent(task), '请先核对平台结果，再重新处理。')
        await assertAccountKept(task, step)
        onReady()
      }),

    retry: (moment: PublishMoment, onRetried: () => void) =>
      runRecoveryStep('retry', async (task, step) => {
        ensure(
          hasEndedUnsent(task) || task.status === 'uncertain',
          '这条任务当前不能重试，请查看最新发布结果。',
        )
        await assertAccountKept(task, step)
        const schedule = isScheduleOverdue(task) ? moment : undefined
        ensure(!schedule || isFuture(schedule), '原排期已过，请先选择未来的新排期时间。')
        await changeTask(
          step,
          task.id,
          () => ConsoleApi.retryPublishTask(task.id, true, expectedState(task), schedule),
          (now) => now.status === 'queued' || isRunning(now),
        )
        onRetried()
      }),
  }
}

/** An account that was unbound has another binding once it is back, and nothing runs under the old one. */
async function assertAccountKept({ platformAccountId }: PublishTaskRecord, step: Step) {
  const accounts = await step(() => ConsoleApi.platformAccounts())
  const account = accounts.find(({ id }) => id === platformAccountId)
  ensure(
    account?.status !== 'unbound',
    '原账号已解绑，这条任务不能再执行。请在“结束处理 / 删除任务”中释放文章，再从“文章发布”发到新绑定的账号。',
  )
}

/** Back in the queue with its old time, it would go out at once. */
export function isScheduleOverdue({ mode, attempt, scheduledAt }: PublishTaskRecord): boolean {
  return mode === 'scheduled' && attempt === 0 && Date.parse(scheduledAt) <= Date.now()
}

function describeOpened(task: PublishTaskRecord, place: 'drafts' | 'management'): string {
  if (isSubmittedStatus(task)) {
    return '已打开原账号的作品后台，请按上方标题核对已有投稿及审核结果，不要再次发布。'
  }
  return place === 'drafts'
    ? '已打开原账号的草稿列表，请按上方标题找到原稿并继续编辑。'
    : '已打开原账号的作品后台，请进入草稿箱，按上方标题查找原稿。'
}
