import { useState } from 'react'
import type { DouyinShare } from '../../../../contracts/media/douyin-share.ts'
import { localTime } from '../../../../domain/time/local-time.ts'
import { dotted } from '../../../../domain/text/phrases.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { usePolling } from '../../../../ui/hooks/use-polling.ts'
import { Icon } from '../../../../ui/Icon.tsx'
import { QrPicture } from '../../../../ui/qr/QrPicture.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { SHARE_STATUSES, shareTimeLeft } from './share-rules.ts'

interface ShareViewProps {
  share: DouyinShare
  acting: boolean
  /** Whether another share can be made. */
  available: boolean
  onConfirm: () => void
  onRemake: () => void
  onCancel: () => void
}

/** One share: its code while that can be scanned, and afterwards how it ended. */
export function ShareView({
  share,
  acting,
  available,
  onConfirm,
  onRemake,
  onCancel,
}: ShareViewProps) {
  const { status } = share
  const { label, tone } = SHARE_STATUSES[status]
  const isPending = status === 'pending'
  return (
    <>
      <ShareOutcome share={share} />
      <div className="flex flex-wrap gap-5">
        {isPending ? (
          <QrPicture text={share.schemaUrl} label="抖音扫码发布二维码" />
        ) : (
          <span className="vyr-picture size-55">
            <Icon name={status === 'published' ? 'circle-check' : 'qr-code'} size={32} />
            {label}
          </span>
        )}
        <div className="dense grid min-w-56 flex-1 content-start gap-3 wrap-anywhere">
          <div className="vyr-actions">
            <Chip tone={tone}>{label}</Chip>
            {isPending && <Countdown expiresAt={share.expiresAt} />}
          </div>
          <p className="max-h-24 overflow-auto whitespace-pre-line">
            <span className="muted">文案预览：</span>
            {share.title}
          </p>
          <div className="vyr-actions empty:hidden">
            {share.hashtags.map((tag) => (
              <Chip key={tag}>{`#${tag}`}</Chip>
            ))}
          </div>
          <ol className="soft grid list-decimal gap-1 pl-5">
            <li>打开手机「抖音 App」→ 点击右上角扫一扫</li>
            <li>{`抖音将自动载入 ${share.imageIds.length} 张作品图与文案，核对后点「发布」`}</li>
            <li>页面每 3 秒自动同步官方回执，也可直接手动确认</li>
          </ol>
        </div>
      </div>
      <div className="vyr-actions justify-end">
        {isPending && (
          <Button kind="quiet" disabled={acting} onClick={onCancel}>
            取消本次扫码
          </Button>
        )}
        <Button disabled={acting || !available} onClick={onRemake}>
          {isPending ? '调整内容重制二维码' : '重新生成二维码'}
        </Button>
        {(isPending || status === 'expired') && (
          <Button kind="primary" busy={acting} onClick={onConfirm}>
            {acting ? '处理中…' : '我已在抖音完成发布'}
          </Button>
        )}
      </div>
    </>
  )
}

function Countdown({ expiresAt }: { expiresAt: string }) {
  const [now, setNow] = useState(Date.now)
  usePolling(async () => setNow(Date.now()), { everyMs: 1000 })
  return <span className="num soft">{`剩余有效期 ${shareTimeLeft(expiresAt, now)}`}</span>
}

function ShareOutcome({ share }: { share: DouyinShare }) {
  const { status, verification, publishedAt, douyinItemId } = share
  if (status === 'pending') return null
  if (status === 'cancelled')
    return <Note>本次扫码发布任务已取消。如需重新发布，请点击下方「重新生成二维码」。</Note>
  if (status === 'expired') {
    return (
      <Note tone="warning">
        <b>当前二维码已超过有效期</b>
        ，请点击下方「重新生成二维码」获取最新分享码；若您已在抖音完成发布，也可直接点击「我已在抖音完成发布」。
      </Note>
    )
  }
  const facts = [
    publishedAt && `发布确认时间：${localTime(publishedAt)}`,
    douyinItemId && `抖音作品 ID：${douyinItemId}`,
  ]
  return (
    <Note tone="success" role="status">
      <b>{verification === 'webhook' ? '已收到抖音官方发布回执' : '已手动确认完成发布'}</b>
      <p>{dotted(...facts)}</p>
    </Note>
  )
}
