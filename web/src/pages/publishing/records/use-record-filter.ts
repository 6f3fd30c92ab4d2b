import { useMemo, useState } from 'react'
import { ensure } from '../../../contracts/readers.ts'
import type { Step } from '../../../session/session-scope.ts'
import { downloadFile } from '../../../ui/files/download-file.ts'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { readFullRecords } from '../data/full-reads.ts'
import type { RecordIndexRow } from '../data/list-indexes.ts'
import type { WorkspaceData } from '../data/use-workspace-data.ts'
import { filterRecords, matchesTitle, NO_FILTER, type RecordFilter } from './record-filter.ts'
import { recordsCsv } from './records-csv.ts'

const QUERY_FAILED = '筛选失败，请重试'
const EXPORT_FAILED = '导出失败，请重试'

interface AppliedFilter {
  filter: RecordFilter
  /** The records whose title matched when it was asked for. */
  titleMatches?: ReadonlySet<string>
}

export type RecordFiltering = ReturnType<typeof useRecordFilter>

/** The filter as the controls show it, the records that pass the applied one, and their export. */
export function useRecordFilter({ index, tasks, loaded }: WorkspaceData, articleId: string) {
  const rows: readonly RecordIndexRow[] = index ?? tasks
  const [edited, setEdited] = useState(NO_FILTER)
  const [applied, setApplied] = useState<AppliedFilter>({ filter: NO_FILTER })
  const reading = useAction(TOUCHES_NOTHING)

  // The titles were looked up among the records of one article, or of all. The rest goes on.
  const [shownArticle, setShownArticle] = useState(articleId)
  if (shownArticle !== articleId) {
    setShownArticle(articleId)
    setEdited({ ...edited, title: '' })
    setApplied({ filter: { ...applied.filter, title: '' } })
  }

  const matching = useMemo(
    () =>
      filterRecords(rows, applied.filter).filter(({ id }) => applied.titleMatches?.has(id) ?? true),
    [rows, applied],
  )

  const inFull = async (some: readonly RecordIndexRow[], failure: string, step: Step) => {
    const ids = new Set(some.map(({ id }) => id))
    if (!index) return tasks.filter(({ id }) => ids.has(id))
    try {
      return await readFullRecords([...ids], step)
    } catch (cause) {
      throw new Error(failure, { cause })
    }
  }

  const applyTitleFilter = async (filter: RecordFilter, step: Step) => {
    const records = await inFull(filterRecords(rows, filter), QUERY_FAILED, step)
    const found = records.filter(({ title }) => matchesTitle(title, filter.title))
    const titleMatches = new Set(found.map(({ id }) => id))
    // The user may have turned to another article's records meanwhile.
    setApplied((last) => (last === applied ? { filter, titleMatches } : last))
  }
  const apply = (filter: RecordFilter) => {
    setEdited(filter)
    reading.dismiss()
    // Among records that have yet to come no title would be found, nor later.
    if (!loaded || !filter.title.trim()) setApplied({ filter })
    else void reading.look(QUERY_FAILED, (step) => applyTitleFilter(filter, step), 'filter')
  }

  const exportRecordsCsv = async (step: Step) => {
    ensure(matching.length > 0, '当前筛选没有可导出的记录。')
    const text = recordsCsv(await inFull(matching, EXPORT_FAILED, step))
    downloadFile('VYR-发布记录.csv', new Blob([text], { type: 'text/csv;charset=utf-8' }))
  }

  return {
    edited,
    applied: applied.filter,
    matching,
    apply,
    /** A title waits for its query, but an emptied one lets go at once. */
    typeTitle: (title: string) => (title ? setEdited : apply)({ ...edited, title }),
    download: () => void reading.look(EXPORT_FAILED, exportRecordsCsv, 'export'),
    running: reading.running,
    error: reading.error,
  }
}
