import type {
  Citation,
  MonitorResultRow,
  Ownership,
} from '../../../contracts/monitoring/monitor-records.ts'

/** One address, and every place where an answer cites it. */
export interface CitationGroup extends Citation {
  ownership: Ownership
  items: { row: MonitorResultRow; index: number }[]
}

export function groupCitationsByUrl(rows: readonly MonitorResultRow[]): CitationGroup[] {
  const groups = new Map<string, CitationGroup>()
  for (const row of rows) {
    for (const [index, citation] of row.citations.entries()) {
      const group = groups.get(citation.url) ?? { ...citation, ownership: 'unknown', items: [] }
      groups.set(citation.url, group)
      group.items.push({ row, index })
      const ownership = row.citationOwnership[index] ?? 'unknown'
      if (ownership === 'own' || group.ownership === 'unknown') group.ownership = ownership
    }
  }
  return [...groups.values()]
}
