import type { ReactNode } from 'react'
import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import type { OptimizationInsight } from '../../../features/monitor-insights/optimization-insights.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EngineMark } from '../shared/evidence/marks.tsx'
import { Fold } from '../shared/Fold.tsx'
import { insightNextStep, whyNothingToPrepare } from './insight-advice.ts'
import { KeptAnswerView, mentionText } from './KeptAnswerView.tsx'

const MAX_COMPETITORS = 8

interface InsightRowProps {
  insight: OptimizationInsight
  hasBrand: boolean
  /** Shown when content can be prepared from it. */
  actions: ReactNode
}

/** What the latest answers to one question show, and beside it what to do about that. */
export function InsightRow({ insight, hasBrand, actions }: InsightRowProps) {
  const { job, expected, evidence } = insight
  const nextStep = insightNextStep(insight)
  return (
    <li className="grid grid-cols-1 gap-2 border-b border-line px-5 py-4 wrap-anywhere">
      <div className="vyr-actions">
        <h3>{job.question}</h3>
        <Chip tone={nextStep.tone}>{nextStep.text}</Chip>
        <span className="cap muted num ml-auto">{localTime(job.createdAt)}</span>
      </div>
      <div className="dense grid grid-cols-1 items-start gap-x-8 gap-y-2 wide:grid-cols-2">
        <Findings insight={insight} />
        {insight.canPrepare ? (
          <div className="grid gap-2">
            <PreparationSteps insight={insight} />
            <div className="vyr-actions">{actions}</div>
          </div>
        ) : (
          <p className="soft">{whyNothingToPrepare(insight, hasBrand)}</p>
        )}
      </div>
      <Fold summary="查看建议依据与原回答">
        <div className="grid grid-cols-1 gap-3 wide:grid-cols-2">
          {expected.map((engine) => {
            const row = evidence.find((answer) => answer.engine === engine)
            return (
              <KeptAnswerView
                key={engine}
                heading={<EngineMark engine={engine} />}
                state={evidenceState(row)}
                answer={row}
              />
            )
          })}
        </div>
      </Fold>
    </li>
  )
}

function Findings({ insight }: { insight: OptimizationInsight }) {
  const { successful, expected, comparison, citationCount } = insight
  const mentions = successful.filter(({ mentioned }) => mentioned).length
  return (
    <div className="soft num grid gap-1">
      <p>
        有效回答 <b>{`${successful.length} / ${expected.length}`}</b> 个引擎 · 品牌提及{' '}
        <b>{`${mentions} / ${successful.length || '—'}`}</b> · 已采集来源 <b>{citationCount}</b> 个
      </p>
      {successful.length < expected.length && (
        <p className="cap muted">
          未完成或失败的引擎不计入提及率；尚未采集到来源不代表平台没有引用。
        </p>
      )}
      {comparison ? (
        <>
          <p>
            同题、同引擎对比（{comparison.engines.length} 个）：提及率{' '}
            <b>{`${comparison.before}% → ${comparison.after}%`}</b>。
          </p>
          <p className="cap muted">
            仅比较相邻两次任务共有的成功引擎，不能据此认定变化由某篇文章造成。
          </p>
        </>
      ) : (
        <p className="muted">暂无相邻两次任务的可比成功样本。</p>
      )}
    </div>
  )
}

function PreparationSteps({ insight }: { insight: OptimizationInsight }) {
  const competitors = insight.competitors.slice(0, MAX_COMPETITORS).join('、')
  return (
    <>
      <ol className="soft list-decimal pl-5">
        <li>核对原回答是否使用品牌简称或其他写法，排除识别遗漏。</li>
        <li>
          {competitors
            ? `检查回答中这些竞品出现的上下文：${competitors}。`
            : '围绕这个问题，检查企业知识库是否已有清楚、可核验的说明。'}
        </li>
        <li>确认存在内容缺口后，再选择真实资料准备文章；监控回答不作为企业事实自动导入。</li>
      </ol>
      {insight.successful.length === 1 && (
        <p className="text-warning">
          当前仅有一个引擎的有效回答，建议先增加观测，再判断是否需要制作内容。
        </p>
      )}
    </>
  )
}

function evidenceState(row?: MonitorResultRow): string {
  if (!row) return '尚无可见回执'
  return !row.error && row.answer.trim() === '' ? '回答为空' : mentionText(row)
}
