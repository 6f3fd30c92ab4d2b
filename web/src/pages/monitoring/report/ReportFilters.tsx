import type { MonitorJob } from '../../../contracts/monitoring/monitor-records.ts'
import { engineLabel, MONITOR_ENGINES } from '../../../domain/monitor-engines.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { ReportFilter } from './report-filter.ts'

interface ReportFiltersProps {
  jobs: readonly MonitorJob[]
  filter: ReportFilter
  onChange: (filter: ReportFilter) => void
}

/** Stays in view: what it filters stands far down the page. */
export function ReportFilters({ jobs, filter, onChange }: ReportFiltersProps) {
  const keywords = new Map(jobs.map(({ keywordId, keyword }) => [keywordId, keyword]))
  keywords.delete('')
  // A link may name a keyword that was never asked; "all" must then still be a choice to make.
  if (filter.keywordId && !keywords.has(filter.keywordId))
    keywords.set(filter.keywordId, '尚未执行的关键词')
  return (
    <div
      data-sticky-toolbar
      className="vyr-actions top-(--notice) z-[calc(var(--z-sticky)-1)] -my-2 bg-canvas py-2 wide:sticky"
    >
      {['all', ...MONITOR_ENGINES].map((engine) => (
        <Filter
          key={engine}
          pressed={filter.engine === engine}
          onClick={() => onChange({ ...filter, engine })}
        >
          {engine === 'all' ? '全部' : engineLabel(engine)}
        </Filter>
      ))}
      <div className="vyr-actions ml-auto">
        <SearchBox
          placeholder="搜索监控提问词或回答摘要"
          value={filter.search}
          onChange={(search) => onChange({ ...filter, search })}
        />
        <Select
          className="w-44"
          aria-label="筛选监控关键词"
          value={filter.keywordId}
          onChange={(event) => onChange({ ...filter, keywordId: event.target.value })}
        >
          <option value="">全部提问词</option>
          {[...keywords].map(([id, keyword]) => (
            <option key={id} value={id}>
              {keyword}
            </option>
          ))}
        </Select>
      </div>
    </div>
  )
}
