import type { MonitorJob, MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'

export interface ReportFilter {
  /** "all", or one engine. */
  engine: string
  /** Empty for all keywords. */
  keywordId: string
  search: string
}

export function filterRows(
  rows: readonly MonitorResultRow[],
  jobs: readonly MonitorJob[],
  { engine, keywordId, search }: ReportFilter,
): MonitorResultRow[] {
  const keywordOfJob = new Map(jobs.map((job) => [job.id, job.keywordId]))
  const wanted = search.trim().toLowerCase()
  const holdsWanted = (text: string) => text.toLowerCase().includes(wanted)
  return rows.filter(
    (row) =>
      (engine === 'all' || row.engine === engine) &&
      (!keywordId || keywordOfJob.get(row.jobId) === keywordId) &&
      (holdsWanted(row.question) || holdsWanted(row.answerSnippet)),
  )
}
