import { useState } from 'react'
import {
  factCheckFlags,
  observationsById,
  type FactCheck,
  type FactObservation,
} from '../../../contracts/monitoring/fact-check.ts'
import type { MonitorRow } from '../../../contracts/monitoring/monitor-records.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { AnswerText } from '../shared/evidence/AnswerText.tsx'
import { EngineMark, SentimentBadge } from '../shared/evidence/marks.tsx'
import { MonitorProcessView } from '../shared/evidence/MonitorProcessView.tsx'
import { MentionState } from '../shared/report/MentionState.tsx'
import { groupResultsByRun, runGroupLine, type RunGroup } from '../shared/report/report-rows.ts'
import { FactCheckFlags, FactCheckRow } from './fact-check-views.tsx'

interface EvaluationResultGroupsProps {
  rows: readonly MonitorRow[]
  factCheck: FactCheck | null
}

export function EvaluationResultGroups({ rows, factCheck }: EvaluationResultGroupsProps) {
  if (rows.length === 0) return <EmptyState icon="file-question" text="暂无逐题结果" />
  const observations = observationsById(factCheck)
  return (
    <ul className="divide-y divide-line">
      {groupResultsByRun(rows).map((group) => (
        <ResultGroup key={group.id} group={group} observations={observations} />
      ))}
    </ul>
  )
}

function ResultGroup({
  group,
  observations,
}: {
  group: RunGroup
  observations: Map<string, FactObservation>
}) {
  const [isOpen, setIsOpen] = useState(false)
  const flagged = group.rows
    .flatMap(({ id }) => observations.get(id) ?? [])
    .filter((observation) => factCheckFlags(observation).length > 0)
  return (
    <li>
      <button
        type="button"
        className="flex w-full items-center gap-3 px-5 py-2.5 text-left -outline-offset-2 hover:bg-hover"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
        <span className="min-w-0 wrap-anywhere">
          <b className="block">{group.question}</b>
          <span className="cap muted num block">
            {runGroupLine(group)}
            {flagged.length > 0 && (
              <span className="text-warning"> · 核查问题 {flagged.length} 条</span>
            )}
          </span>
        </span>
      </button>
      {isOpen && (
        <div className="grid grid-cols-1 gap-3 px-5 pt-1 pb-4">
          {group.rows.map((row) => (
            <Answer key={row.id} row={row} observation={observations.get(row.id)} />
          ))}
        </div>
      )}
    </li>
  )
}

function Answer({ row, observation }: { row: MonitorRow; observation?: FactObservation }) {
  return (
    <article className="vyr-evidence wrap-anywhere">
      <div className="vyr-actions">
        <EngineMark engine={row.engine} />
        <MentionState row={row} />
        {!row.error && <SentimentBadge sentiment={row.sentiment} />}
        {observation && <FactCheckFlags observation={observation} />}
      </div>
      <p className={row.error ? 'err my-3' : 'my-3'}>{row.error || row.answerSnippet}</p>
      {!row.error && observation && <FactCheckRow observation={observation} />}
      {!row.error && (
        <details>
          <summary>完整回答</summary>
          <AnswerText text={row.answer} />
        </details>
      )}
      <MonitorProcessView process={row.process} />
    </article>
  )
}
