import type {
  EvaluationDiagnosis,
  EvaluationDimension,
} from '../../../contracts/monitoring/evaluation-diagnosis.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Bar } from '../shared/report/RatioBar.tsx'

const FINDING_SIGNS: Record<string, string> = {
  good: '✅',
  positive: '✅',
  bad: '⚠️',
  negative: '⚠️',
  risk: '⚠️',
}

interface EvaluationScoreCardProps {
  diagnosis: EvaluationDiagnosis | null
  brandName: string
}

export function EvaluationScoreCard({ diagnosis, brandName }: EvaluationScoreCardProps) {
  if (!diagnosis) {
    return (
      <Card title="品牌评估报告" padded data-evaluation-score>
        <p className="soft">
          评分尚未生成：全部提问执行完成后，系统会按提及、排名、竞品声量、情感与引用口径算出诊断评分。
        </p>
      </Card>
    )
  }
  const { score, dimensions, findings, computedAt } = diagnosis
  return (
    <Card className="divide-y divide-line wrap-anywhere" data-evaluation-score>
      <div className="flex flex-wrap items-end justify-between gap-x-10 gap-y-2 p-5">
        <div>
          <h2 className="soft">{brandName} · 综合诊断分（参考分）</h2>
          <b className="num block text-[56px] leading-16 text-accent">{score ?? '—'}</b>
        </div>
        <div className="dense muted max-w-100 pb-2">
          <p>
            综合分由下方维度按固定权重合成，仅作参考；每个维度分与结论都可回溯到逐题回答，不含估算数字。
          </p>
          {computedAt && <p className="num">评分时间：{localTime(computedAt)}</p>}
        </div>
      </div>
      {dimensions.length > 0 && (
        <ul
          className="grid grid-cols-1 gap-x-10 gap-y-4 p-5 md:grid-cols-2"
          data-evaluation-dimensions
        >
          {dimensions.map((dimension, index) => (
            <Dimension key={index} dimension={dimension} />
          ))}
        </ul>
      )}
      {findings.length > 0 && (
        <div className="p-5" data-evaluation-findings>
          <h3 className="mb-2 font-semibold">诊断结论</h3>
          <ul className="grid gap-1.5">
            {findings.map(({ level, text }, index) => (
              <li key={index} className="flex gap-2">
                <span aria-hidden="true">{FINDING_SIGNS[level] ?? 'ℹ️'}</span>
                {text}
              </li>
            ))}
          </ul>
        </div>
      )}
    </Card>
  )
}

function Dimension({ dimension: { label, score, detail } }: { dimension: EvaluationDimension }) {
  return (
    <li className="grid grid-cols-[5em_1fr_2.5em] content-start items-center gap-x-3">
      <span>{label}</span>
      <Bar percent={score} />
      <b className="num text-right">{score}</b>
      {detail && <p className="cap muted col-span-2 col-start-2">{detail}</p>}
    </li>
  )
}
