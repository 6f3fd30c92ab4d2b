import { ArticlePreviewFrame } from '../../../features/previews/ArticlePreviewFrame.tsx'
import { usePublishingQueue } from '../../../features/publishing-queue/publishing-queue.tsx'
import { desktopBridge } from '../../../session/bridge.ts'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { CreationDialog } from '../creation/CreationDialog.tsx'
import type { FullArticle } from '../data/full-reads.ts'
import { ManualResultDialog } from '../recovery/ManualResultForm.tsx'
import { PublishRecoveryDialog } from '../recovery/PublishRecoveryDialog.tsx'
import { NativePublishReviewDialog } from '../review/NativePublishReviewDialog.tsx'
import { ReplaceAccountDialog } from '../schedule/ReplaceAccountDialog.tsx'
import { RescheduleDialog } from '../schedule/RescheduleDialog.tsx'
import { hasEndedUnsent } from '../tasks/task-status.ts'
import { TaskActionDialog } from '../tasks/TaskActionsPanel.tsx'
import type { Workspace } from './use-workspace.ts'

/** Shows the open dialog, and says what its end means for the page. */
export function WorkspaceDialogs({ workspace }: { workspace: Workspace }) {
  const { dialog, open, history, refresh, actions, touches } = workspace
  const queue = usePublishingQueue()
  if (!dialog || workspace.awaitsHistory) return null

  const close = () => open(undefined)
  const closeAndRefresh = () => {
    close()
    refresh()
  }
  const endWithMessage = (text: string) => {
    actions.say({ text, ok: true })
    closeAndRefresh()
  }
  const endWithNotice = (text = '已保存平台结果，文章状态已更新。') => {
    workspace.setNotice(text)
    closeAndRefresh()
  }

  switch (dialog.kind) {
    case 'creation':
      return (
        <CreationDialog workspace={workspace} mode={dialog.mode} titleReset={dialog.titleReset} />
      )
    case 'article':
      return <ArticleDialog article={dialog.article} onClose={close} />
    case 'replace-account':
      return (
        <ReplaceAccountDialog
          task={dialog.task}
          accounts={history.accounts}
          tasks={history.tasks}
          touches={touches}
          onClose={close}
          onSaved={() => endWithMessage('已更换发布账号，新任务进入队列，旧记录已保留。')}
        />
      )
    case 'reschedule':
      return (
        <RescheduleDialog
          task={dialog.task}
          touches={touches}
          onClose={closeAndRefresh}
          onSaved={() => endWithMessage('已更新这条任务的排期时间。')}
        />
      )
    case 'manual-result':
      return (
        <ManualResultDialog
          task={dialog.task}
          touches={touches}
          onClose={close}
          onSaved={closeAndRefresh}
        />
      )
    case 'task-action':
      return (
        <TaskActionDialog
          task={dialog.task}
          action={dialog.action}
          touches={touches}
          onCancel={close}
          onChanged={endWithNotice}
        />
      )
    case 'recovery': {
      const { task } = dialog
      const canReview = desktopBridge()?.publishing?.retry !== undefined && hasEndedUnsent(task)
      const review = () =>
        open({ kind: 'review', taskId: task.id, articleId: task.articleId, retryFailed: true })
      const retried = queue.state?.enabled
        ? '已重新加入队列，发布助手将从头处理。'
        : '已重新加入队列。发布助手当前已暂停，启动后会从头处理。'
      return (
        <PublishRecoveryDialog
          task={task}
          tasks={history.tasks}
          touches={touches}
          openImmediately={dialog.openImmediately}
          onClose={close}
          onRecordChanged={endWithNotice}
          onRetried={() => endWithNotice(retried)}
          onReviewRetry={canReview ? review : undefined}
        />
      )
    }
    case 'review':
      return (
        <NativePublishReviewDialog
          key={dialog.taskId}
          target={dialog}
          taskStatus={history.tasks.find(({ id }) => id === dialog.taskId)?.status}
          onClose={(problem) => {
            if (problem) actions.say({ text: problem, ok: false, open: true })
            closeAndRefresh()
          }}
        />
      )
  }
}

function ArticleDialog({ article, onClose }: { article: FullArticle; onClose: () => void }) {
  return (
    <ModalDialog
      title="查看文章"
      width={800}
      closeLabel="关闭发布弹窗"
      closeOnBackdrop
      onClose={onClose}
    >
      <h3 className="vyr-publish-title">{article.title}</h3>
      <ArticlePreviewFrame
        className="vyr-publish-frame h-[min(62vh,560px)]"
        frameTitle="发布文章正文"
        content={article.content}
        stripTitle={article.title}
      />
      <p className="cap muted">发布使用创建任务时保存的文章内容与配图。</p>
    </ModalDialog>
  )
}
