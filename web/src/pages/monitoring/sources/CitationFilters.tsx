import { useMemo } from 'react'
import type { CitationStats } from '../../../contracts/monitoring/answer-sources.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { EngineFilter, LIBRARY_DIRECTIONS, LIBRARY_ENGINES } from '../shared/library-kit.tsx'
import { questionOptions, type CitationFilter } from './citation-filter.ts'

interface CitationFiltersProps {
  stats: CitationStats
  filter: CitationFilter
  /** How many sources are shown, of how many. */
  count: string
  onChange: (changes: Partial<CitationFilter>) => void
}

export function CitationFilters({ stats, filter, count, onChange }: CitationFiltersProps) {
  const questions = useMemo(
    () =>
      Array.from(questionOptions(stats.sources), ([id, label]) => (
        <option key={id} value={id}>
          {label}
        </option>
      )),
    [stats],
  )
  const directions = [
    ['', '全部'],
    ...LIBRARY_DIRECTIONS,
    ...(stats.hasUnclassified ? [['unknown', '未分类']] : []),
  ]
  return (
    <Card className="grid grid-cols-[auto_minmax(0,1fr)] items-baseline gap-x-4 gap-y-2.5 px-5 py-4">
      <div className="vyr-actions col-span-full">
        <SearchBox
          className="w-auto max-w-110 flex-1 basis-80"
          ariaLabel="搜索引用源"
          placeholder="搜索提问词、来源名称、来源地址、监控任务或AI引擎"
          value={filter.search}
          onChange={(search) => onChange({ search })}
        />
        <Select
          className="w-64"
          aria-label="关键词-提问词"
          value={filter.questionId}
          onChange={({ target }) => onChange({ questionId: target.value })}
        >
          <option value="">全部关键词-提问词</option>
          {questions}
        </Select>
        <span className="dense muted num ml-auto" role="status">
          {count}
        </span>
      </div>
      <span className="dense muted">方向</span>
      <div className="vyr-actions" role="group" aria-label="方向">
        {directions.map(([direction, label]) => (
          <Filter
            key={direction}
            pressed={direction === filter.direction}
            onClick={() => onChange({ direction })}
          >
            {label}
          </Filter>
        ))}
      </div>
      <span className="dense muted">AI引擎</span>
      <div className="vyr-actions" role="group" aria-label="AI引擎">
        {[['', '全部引擎'], ...LIBRARY_ENGINES].map(([engine, label]) => (
          <EngineFilter
            key={engine}
            pressed={engine === filter.engine}
            onClick={() => onChange({ engine })}
          >
            {label}
          </EngineFilter>
        ))}
      </div>
    </Card>
  )
}
