import type { DomainRequest } from '../../../contracts/website/domain-request.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { TextArea } from '../../../ui/controls/Field.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { DomainStatusChip } from '../../../features/platform-brand/DomainStatusChip.tsx'

export type Verdict = 'processing' | 'completed' | 'rejected'

interface DomainReviewRowProps {
  request: DomainRequest
  note: string
  /** Somebody else has noted this meanwhile, which a change would replace. */
  newerNote: string
  /** This row's change is on its way. */
  changing: boolean
  locked: boolean
  onNote: (note: string) => void
  onReview: (verdict: Verdict) => void
}

export function DomainReviewRow(props: DomainReviewRowProps) {
  const { request, note, newerNote, changing, locked, onNote, onReview } = props
  const { domain, status, platformSubdomain } = request
  const isLogin = request.requestType === 'agent_login'
  const isCompleted = status === 'completed'
  const kind = isLogin ? '代理商登录域名' : '用户官网域名'
  const origin = [
    `${isLogin ? '代理商' : '用户'}：${request.username || request.userId}`,
    `归属代理商：${request.agentName || '-'}`,
    `提交：${localTime(request.createdAt) || '-'}`,
  ]

  return (
    <li data-domain-id={request.id} className="flex-wrap">
      <div className="grid min-w-0 flex-1 basis-80 gap-1 wrap-anywhere">
        <div className="vyr-actions">
          <b>{domain}</b>
          <DomainStatusChip request={request} unknown="待处理" />
          <Chip>{platformSubdomain ? '平台子域名（自动开通）' : kind}</Chip>
        </div>
        <p className="muted cap num">{origin.join(' · ')}</p>
        {request.requestNote && <p className="soft dense">用户说明：{request.requestNote}</p>}
      </div>
      <div className="grid flex-1 basis-80 gap-2">
        <TextArea
          className="min-h-0"
          rows={1}
          aria-label={`处理备注 ${domain}`}
          value={note}
          maxLength={2000}
          placeholder="填写处理说明，例如：已绑定 Nginx、证书已申请；或驳回原因"
          disabled={changing}
          onChange={({ target }) => onNote(target.value)}
        />
        {newerNote && <p className="dense text-warning">最新备注：{newerNote}</p>}
        <div className="vyr-actions justify-end">
          <Button
            small
            kind="quiet"
            disabled={locked || isCompleted || status === 'processing'}
            onClick={() => onReview('processing')}
          >
            标记处理中
          </Button>
          <Button small disabled={locked || isCompleted} onClick={() => onReview('completed')}>
            标记完成并绑定域名
          </Button>
          <Button
            small
            soft
            kind="danger"
            disabled={locked || status === 'rejected' || (isCompleted && !platformSubdomain)}
            onClick={() => onReview('rejected')}
          >
            {isCompleted && platformSubdomain ? '解除绑定' : '驳回'}
          </Button>
        </div>
      </div>
    </li>
  )
}
