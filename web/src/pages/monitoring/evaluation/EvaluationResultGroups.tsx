import { useState } from 'react'
import {
  factCheckFlags,
  observationsById,
  type EvaluationFactCheck,
  type FactObservation,
} from '../../../contracts/monitoring/fact-check.ts'
import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { MonitorProcessView } from '../shared/evidence/MonitorProcessView.tsx'
import { groupResultsByRun, type RunGroup } from '../shared/report/report-rows.ts'
import { ReportAnswer } from '../shared/report/ReportAnswer.tsx'
import { RunGroupToggle } from '../shared/report/RunGroupToggle.tsx'
import { FactCheckFlags, FactCheckRow } from './fact-check-views.tsx'

interface EvaluationResultGroupsProps {
  rows: readonly MonitorResultRow[]
  factCheck: EvaluationFactCheck | null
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
      <div className="flex hover:bg-hover">
        <RunGroupToggle group={group} expanded={isOpen} onToggle={() => setIsOpen(!isOpen)}>
          {flagged.length > 0 && (
            <span className="text-warning"> · 核查问题 {flagged.length} 条</span>
          )}
        </RunGroupToggle>
      </div>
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

function Answer({ row, observation }: { row: MonitorResultRow; observation?: FactObservation }) {
  return (
    <ReportAnswer
      row={row}
      marks={observation ? <FactCheckFlags observation={observation} /> : null}
      folds={<MonitorProcessView process={row.process} />}
    >
      {!row.error && observation && <FactCheckRow observation={observation} />}
    </ReportAnswer>
  )
}
