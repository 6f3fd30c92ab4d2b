import type {
  RetestBatch,
  RetestRound,
} from '../../../../contracts/monitoring/optimization-plans.ts'
import { localTime } from '../../../../domain/time/local-time.ts'
import { engineLabel } from '../../../../domain/monitor-engines.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { Fold } from '../../shared/Fold.tsx'
import { RetestComparison } from './RetestComparison.tsx'

const ROUND_STATES: Record<string, string> = { finalized: '已锁定', pending: '等待客户端完成' }

interface RetestBatchRowProps {
  batch: RetestBatch
  locked: boolean
  /** Missing while the price of a round is unknown. */
  onRetest?: () => void
  onFinalize: (round: RetestRound) => void
}

export function RetestBatchRow({ batch, locked, onRetest, onFinalize }: RetestBatchRowProps) {
  const { name, questions, engines, rounds, sourceCurrent } = batch
  const canRun = sourceCurrent && rounds.every(({ finalizedAt }) => finalizedAt !== '')
  return (
    <li className="grid grid-cols-1 gap-2 border-b border-line px-5 py-4 wrap-anywhere">
      <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-80">
          <h3>{name}</h3>
          <p className="dense soft">
            {questions.length} 个固定问题 × {engines.map(engineLabel).join('、')} · {rounds.length}{' '}
            轮复测
          </p>
        </div>
        <Button small icon="play" disabled={locked || !canRun || !onRetest} onClick={onRetest}>
          复测固定问题与引擎
        </Button>
      </div>
      <Fold summary="查看固定问题">
        <ol className="dense soft list-decimal pl-9">
          {questions.map((question, index) => (
            <li key={index}>{question}</li>
          ))}
        </ol>
      </Fold>
      {!sourceCurrent && (
        <Note tone="warning">原问题已修改或删除，历史对比保留，本批次不能再次执行。</Note>
      )}
      {rounds.map((round, index) => (
        <section key={round.id} className="mt-2 grid grid-cols-1 gap-2 border-l-2 border-line pl-4">
          <div className="vyr-actions">
            <h4>
              第 {index + 1} 轮 · {ROUND_STATES[round.status] ?? '已结束，待锁定'}
            </h4>
            <span className="cap muted num">
              提交于 {localTime(round.createdAt)} ·{' '}
              {round.finalizedAt ? '锁定时已结算' : '实际已结算'} {round.actualCost} 算力
            </span>
          </div>
          <RetestComparison round={round} />
          {round.status === 'ready' && (
            <div className="vyr-actions">
              <Button small kind="primary" soft disabled={locked} onClick={() => onFinalize(round)}>
                锁定本轮结果
              </Button>
              <p className="dense soft">
                核对后锁定本轮回执，再纳入对应月份的月报。锁定之后新的重试不替换本轮结果。
              </p>
            </div>
          )}
        </section>
      ))}
    </li>
  )
}
