import type { MonitorRow } from '../../../../contracts/monitoring/monitor-records.ts'
import { Chip } from '../../../../ui/status/Chip.tsx'

/** How the brand came off in one answer. */
export function MentionState({ row }: { row: Pick<MonitorRow, 'error' | 'mentioned' | 'rank'> }) {
  if (row.error) return <Chip tone="danger">执行失败</Chip>
  if (!row.mentioned) return <Chip tone="neutral">未提及</Chip>
  return <Chip tone="success">已提及 · 排名#{row.rank || '-'}</Chip>
}
