import type {
  RetestMetrics,
  RetestRound,
} from '../../../../contracts/monitoring/optimization-plans.ts'
import { engineLabel } from '../../../../domain/monitor-engines.ts'
import { Fold } from '../../shared/Fold.tsx'
import { RatioBar } from '../../shared/report/RatioBar.tsx'
import { KeptAnswerView, mentionText } from '../KeptAnswerView.tsx'

const SIDES = [
  ['before', '优化前基线'],
  ['after', '本轮复测'],
] as const

/** One round against its baseline: the figures, then every pair of answers behind them. */
export function RetestComparison({ round: { metrics, pairs } }: { round: RetestRound }) {
  const { comparable, expected, excluded, beforeRate, afterRate, deltaPoints } = metrics
  return (
    <div className="grid grid-cols-1 gap-2">
      <p className="dense soft num">
        有效配对 <b>{`${comparable} / ${expected}`}</b> · 排除 {excluded}。
        {comparable === 0 ? (
          '暂无可比样本。'
        ) : (
          <b>{`提及率 ${beforeRate ?? '—'}% → ${afterRate ?? '—'}%（${signed(deltaPoints)} 个百分点）`}</b>
        )}
      </p>
      {comparable > 0 && <RateBars metrics={metrics} />}
      <Fold summary="逐问题、逐引擎核对回答">
        {pairs.map((pair, index) => (
          <section key={index} className="grid grid-cols-2 gap-x-3 gap-y-2">
            <div className="col-span-full wrap-anywhere">
              <h4>{`${pair.question} · ${engineLabel(pair.engine)}`}</h4>
              <p className="cap muted">{pair.reason}</p>
            </div>
            {SIDES.map(([side, name]) => (
              <KeptAnswerView
                key={side}
                heading={<b>{name}</b>}
                state={pair[side] ? mentionText(pair[side]) : '无可见回执'}
                answer={pair[side]}
              />
            ))}
          </section>
        ))}
      </Fold>
    </div>
  )
}

function RateBars({ metrics: { beforeRate, afterRate } }: { metrics: RetestMetrics }) {
  return (
    <div className="grid max-w-120 gap-1" aria-hidden="true">
      <RatioBar label="基线" count={beforeRate ?? 0} total={100} color="var(--text-off)" />
      <RatioBar label="复测" count={afterRate ?? 0} total={100} />
    </div>
  )
}

export function signed(points: number | null): string {
  if (points === null) return '—'
  return points > 0 ? `+${points}` : String(points)
}
