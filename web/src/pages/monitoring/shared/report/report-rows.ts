import type { MonitorResultRow } from '../../../../contracts/monitoring/monitor-records.ts'
import { localTime } from '../../../../domain/time/local-time.ts'

export const SENTIMENT_LABELS: Readonly<Record<string, string>> = {
  positive: '正面',
  neutral: '中性',
  negative: '负面',
}

/** What the engines answered to one asking of one question. */
export interface RunGroup {
  id: string
  question: string
  /** That of its newest row. */
  observedAt: string
  rows: MonitorResultRow[]
}

/** The newest run first. */
export function groupResultsByRun(rows: readonly MonitorResultRow[]): RunGroup[] {
  const groups = new Map<string, RunGroup>()
  for (const row of rows) {
    const { runId: id, question, observedAt } = row
    const group = groups.get(id) ?? { id, question, observedAt, rows: [] }
    groups.set(id, group)
    group.rows.push(row)
    if (observedAt > group.observedAt) group.observedAt = observedAt
  }
  return [...groups.values()].toSorted(
    (a, b) => b.observedAt.localeCompare(a.observedAt) || a.id.localeCompare(b.id),
  )
}

export function percentage(count: number, total: number): number {
  return total > 0 ? Math.round((count * 100) / total) : 0
}

/** In per cent of the answers. An engine that failed has said nothing either way. */
export function mentionRate(rows: readonly MonitorResultRow[]): number {
  const answers = rows.filter(({ error }) => !error)
  return percentage(answers.filter(({ mentioned }) => mentioned).length, answers.length)
}

/** Stands below the question of a run. */
export function runGroupLine({ observedAt, rows }: RunGroup): string {
  return `${localTime(observedAt)} · 提及率 ${mentionRate(rows)}% · ${rows.length} 个引擎`
}
