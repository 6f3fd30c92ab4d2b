import { Link } from 'react-router'
import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import { evaluationPath, evaluationStatusLabel } from './evaluation-texts.ts'

const STATUS_TONES: Record<string, Tone> = {
  running: 'running',
  done: 'success',
  failed: 'danger',
  cancelled: 'neutral',
}

interface EvaluationRowProps {
  evaluation: BrandEvaluation
  locked: boolean
  onCancel: () => void
}

export function EvaluationRow({ evaluation, locked, onCancel }: EvaluationRowProps) {
  const { id, brandName, companyName, product, status, score, stalled, shared } = evaluation
  return (
    <li className={stalled ? 'is-attention py-2.5' : 'py-2.5'}>
      <div className="num w-12 flex-none text-center">
        <b className="block text-xl">{status === 'done' ? (score ?? '—') : '—'}</b>
        <span className="cap muted block">综合分</span>
      </div>
      <div className="min-w-0 flex-1 wrap-anywhere">
        <div className="vyr-actions gap-y-0.5">
          {/* Reaches over the whole row. */}
          <Link
            className="font-semibold text-current after:absolute after:inset-0"
            to={evaluationPath(id)}
          >
            {brandName || '（未命名品牌）'}
          </Link>
          {evaluation.isFree && <Chip>免费</Chip>}
          <Chip tone={STATUS_TONES[status] ?? 'info'}>{evaluationStatusLabel(evaluation)}</Chip>
          {stalled && <Chip tone="warning">已排队超 24 小时</Chip>}
        </div>
        <p className="dense soft">{dotted(companyName, product) || '—'}</p>
      </div>
      {status === 'queued' && (
        <Button small className="relative" disabled={locked} onClick={onCancel}>
          取消诊断
        </Button>
      )}
      <div className="cap muted num w-32 flex-none text-right">
        <p>{localTime(evaluation.createdAt)}</p>
        {shared !== null && <p>{shared ? '已分享' : '未分享'}</p>}
      </div>
    </li>
  )
}
