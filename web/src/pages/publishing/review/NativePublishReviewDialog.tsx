import type { PublishTaskStatus } from '../../../contracts/publishing/publishing-task.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { explainReview, isFinished, isFollowingUp, receiptRecoveryState } from './review-rules.ts'
import { ReviewedArticle } from './ReviewedArticle.tsx'
import { useReview, type Review, type ReviewTarget } from './use-review.ts'

interface NativePublishReviewDialogProps {
  target: ReviewTarget
  /** As the service has it. */
  taskStatus: PublishTaskStatus | undefined
  /** Gets what the user has to know, should the host still be at work. */
  onClose: (problem?: string) => void
}

/** The user reads one task, approves it and follows it out. Only the host speaks to the service. */
export function NativePublishReviewDialog({
  target,
  taskStatus,
  onClose,
}: NativePublishReviewDialogProps) {
  const review = useReview(target, onClose)
  const view = viewOf(review, target, taskStatus)
  const { snapshot, failure } = review
  const { explanation, isDone } = view
  const isExplained = explanation !== undefined && failure.code === 'SH_REALNAME_REQUIRED'

  return (
    <ModalDialog
      title={titleOf(view)}
      width={780}
      closeLabel="关闭审核窗口"
      outcome={isDone ? 'success' : undefined}
      busy={review.closing}
      data-testid="native-publish-review"
      onClose={review.dismiss}
    >
      {snapshot?.title && !snapshot.article && (
        <p className="wrap-anywhere">{`《${snapshot.title}》 · ${snapshot.accountName}${isDone ? '，可在“已发布”中查看。' : ''}`}</p>
      )}
      {snapshot?.pendingCloudResult && <Note>本机结果已保留，恢复连接后会自动同步。</Note>}
      {snapshot?.cloudResultConflict && (
        <Note tone="warning">云端任务已另行处理，原结果已保留，请查看最新发布记录。</Note>
      )}
      <ReviewStatus {...view} />
      {view.hasFailed && !isExplained && <InlineMessage text={failure.message} ok={false} />}
      {snapshot && <ReviewedArticle snapshot={snapshot} />}
      {!explanation && snapshot?.phase === 'review' && (
        <p className="dense soft">{approvalNote(view)}</p>
      )}
      <ReviewButtons {...view} />
    </ModalDialog>
  )
}

type View = ReturnType<typeof viewOf>

function viewOf(
  review: Review,
  { automatic = false }: ReviewTarget,
  taskStatus: PublishTaskStatus | undefined,
) {
  const { snapshot, failure, recovering } = review
  return {
    ...review,
    automatic,
    isDone: snapshot?.phase === 'done',
    platformName: platformDisplayName(snapshot?.platformKey ?? '') || '平台',
    recovery: receiptRecoveryState(snapshot, taskStatus, recovering),
    explanation: explainReview(snapshot, failure.code),
    /** A refusal no longer matters once the post is out, or the user has taken over. */
    hasFailed: failure.message !== '' && !isFinished(snapshot) && !snapshot?.observingManualReceipt,
  }
}

function titleOf({ snapshot, isDone, recovery, automatic }: View): string {
  if (isDone) return '发布结果已同步'
  if (snapshot?.observingManualReceipt) return '自动核验发布结果'
  if (recovery.visible || recovery.active) return '核对已发布结果'
  return automatic ? '自动执行此任务' : '人工审核发布'
}

function ReviewStatus(view: View) {
  const { snapshot, explanation, recovery, automatic, isDone } = view
  const awaitsApproval =
    (!snapshot || snapshot.phase === 'review') && !recovery.visible && !recovery.active
  const images = snapshot?.imagePolicy === 'text-only' ? '按本批确认仅发文字' : '保留全部配图'
  const calmTone = isDone ? 'success' : 'neutral'
  return (
    <Note role="status" tone={explanation && !recovery.active ? 'warning' : calmTone}>
      <p className="font-semibold">{statusText(view)}</p>
      {explanation && <p className="soft">{`诊断信息：${explanation.diagnostic}`}</p>}
      {recovery.visible && !recovery.active && (
        <p data-testid="native-publish-recovery-notice">
          只读核对，不会再次投稿。将根据本机保存的执行记录核对既有文章，完整核对通过后同步发布结果。
        </p>
      )}
      {automatic && awaitsApproval && (
        <p>{`确认后仅自动填写并提交下面这篇文章，${images}；其他排队任务不启动。`}</p>
      )}
    </Note>
  )
}

function statusText({ snapshot, explanation, recovery }: View): string {
  if (snapshot && isFollowingUp(snapshot)) return snapshot.message
  if (recovery.active) return '正在只读核对已发布结果，不会再次投稿。'
  if (snapshot?.observingManualReceipt) return snapshot.message
  return explanation?.message ?? snapshot?.message ?? '正在读取本机执行记录'
}

function approvalNote({ snapshot, automatic, platformName }: View): string {
  if (!snapshot?.canApprove)
    return '本机审核已接通；此平台自动填写、封面和提交仍待适配，当前不能发文。'
  return automatic
    ? `确认后会在${platformName}自动填写并提交这篇文章；必填项、全文和全部配图通过核对后才提交，平台结果与已保存内容核对通过后同步结果。`
    : `继续后会在${platformName}填写并核对标题、正文及配图。请检查所选账号、封面、必填字段和 AI 声明，再在平台确认发布。平台结果与已保存内容核对通过后才同步为发布成功。需要自动提交时，请结束本次审核并使用自动托管队列。`
}

function ReviewButtons(view: View) {
  const { snapshot, recovery, automatic, closing, run } = view
  const isOccupied = view.busy || closing || recovery.active
  return (
    <div className="vyr-feedback-actions">
      <Button
        kind={view.isDone ? 'primary' : 'secondary'}
        data-testid="native-publish-close"
        busy={closing}
        onClick={view.close}
      >
        {closeLabel(view)}
      </Button>
      {snapshot?.canFocus && (
        <Button
          icon="external-link"
          disabled={closing}
          onClick={view.focus}
        >{`打开${view.platformName}窗口`}</Button>
      )}
      {(!snapshot || snapshot.phase === 'receipt' || view.hasFailed) && (
        <Button disabled={isOccupied} onClick={() => run('prepare')}>
          恢复执行记录
        </Button>
      )}
      {recovery.visible && (
        <Button
          kind="primary"
          data-testid="native-publish-recover-receipt"
          busy={recovery.active}
          disabled={isOccupied}
          onClick={() => run('recoverReceipt')}
        >
          {recovery.active ? '正在核对已发布结果' : '核对已发布结果'}
        </Button>
      )}
      {snapshot?.phase === 'review' && !view.explanation && (
        <Button
          kind="primary"
          data-testid="native-publish-approve"
          busy={view.busy}
          disabled={isOccupied || !snapshot.canApprove || (automatic && !view.queueIsIdle)}
          onClick={() => run('approve')}
        >
          {automatic ? '确认自动发布此任务' : '确认并继续发布'}
        </Button>
      )}
    </div>
  )
}

function closeLabel({ closing, isDone, recovery, busy, snapshot }: View): string {
  if (closing) return '正在结束'
  if (isDone) return '完成'
  if (recovery.active) return '停止核对'
  return busy || snapshot?.phase === 'executing' ? '停止自动处理，手动继续' : '结束审核'
}
