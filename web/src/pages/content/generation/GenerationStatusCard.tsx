import { useEffect, useRef } from 'react'
import { Link } from 'react-router'
import type { GenerationState } from '../../../contracts/content/generation-state.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import type { Tone } from '../../../ui/status/Chip.tsx'
import { Progress } from '../../../ui/status/Progress.tsx'
import { receiptPath } from './generation-attempt.ts'
import type { GenerationController } from './use-generation-controller.ts'

export const GENERATION_STATUSES: Record<GenerationState['status'], { label: string; tone: Tone }> =
  {
    pending: { label: '正在生成', tone: 'running' },
    succeeded: { label: '生成完成', tone: 'success' },
    partial: { label: '部分完成', tone: 'warning' },
    failed: { label: '本次未生成文章', tone: 'danger' },
  }

/** The order that is under way or was looked at last, and the ways on from it. */
export function GenerationStatusCard({ controller }: { controller: GenerationController }) {
  const { draft, busy, following, unitCost } = controller
  const { operation, result } = draft
  const request = result?.request ?? operation?.request
  const card = useRef<HTMLElement>(null)
  const key = operation?.key
  // The buttons that start a request stand further down, often a whole window away.
  useEffect(() => {
    if (key) card.current?.scrollIntoView({ block: 'center' })
  }, [key])
  if (!request) return null
  const isStalled = operation !== null && !busy && !following
  const recoverLabel = operation?.readOnly ? '刷新任务结果' : '恢复生文结果'

  return (
    <Card
      ref={card}
      padded
      title={request.planName}
      className={classNames(isStalled && 'is-attention')}
      actions={
        <>
          {operation && (
            <Button icon="refresh-cw" busy={busy} onClick={controller.recover}>
              {busy ? '正在查询...' : recoverLabel}
            </Button>
          )}
          {(!operation || operation.readOnly) && (
            <Button kind="quiet" disabled={busy} onClick={controller.closeReceipt}>
              {operation ? '关闭回执' : '继续创建任务'}
            </Button>
          )}
          {result && result.completed > 0 && (
            <Link className="vyr-btn-secondary" to={receiptPath(result.requestId)}>
              查看生成文章
            </Link>
          )}
        </>
      }
    >
      <div className="grid gap-2" role="status">
        {result && (
          <Progress
            label="生成进度"
            value={result.completed}
            max={result.total}
            text={summary(result)}
          />
        )}
        {result?.error && <p className="err">{result.error}</p>}
        {/* A request that never arrived is sent again at today's price, so that price has to be seen. */}
        {!result && !operation?.readOnly && (
          <p className="soft dense">
            {`已受理的请求不会重复扣费；尚未受理的，恢复时按当前单价 ${unitCost} 算力/篇提交，共 ${unitCost * request.articleCount} 算力。`}
          </p>
        )}
        {!result && operation?.readOnly && (
          <p className="soft dense">仅查询原任务，不会重新生成或扣费。</p>
        )}
      </div>
    </Card>
  )
}

function summary({ status, completed, total, cost, reserved }: GenerationState): string {
  const held = status === 'pending' ? `，预留 ${reserved} 算力` : '，其余预留已释放'
  return `${GENERATION_STATUSES[status].label}：${completed} / ${total} 篇，已结算 ${cost} 算力${held}。`
}
