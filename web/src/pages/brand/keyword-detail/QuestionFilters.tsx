import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { directionBadge } from '../questions/question-directions.ts'

export interface QuestionFilter {
  search: string
  /** "" means the questions without a direction. */
  direction: string
  goal: keyof typeof GOALS
}

const ANY_DIRECTION = '*'

const GOALS = { all: '全部状态', achieved: '目标达成', open: '未达成' } as const

export const NO_FILTER: QuestionFilter = { search: '', direction: ANY_DIRECTION, goal: 'all' }

export function matchesFilter(question: QuestionRecord, filter: QuestionFilter): boolean {
  const { direction, goal } = filter
  const search = filter.search.trim().toLowerCase()
  return (
    (direction === ANY_DIRECTION || direction === (question.direction ?? '')) &&
    (goal === 'all' || question.goalAchieved === (goal === 'achieved')) &&
    question.question.toLowerCase().includes(search)
  )
}

interface QuestionFiltersProps {
  filter: QuestionFilter
  /** Those that the questions have. */
  directions: Iterable<string>
  onChange: (filter: QuestionFilter) => void
}

export function QuestionFilters({ filter, directions, onChange }: QuestionFiltersProps) {
  return (
    <>
      <SearchBox
        value={filter.search}
        placeholder="搜索当前关键词下的提问词"
        onChange={(search) => onChange({ ...filter, search })}
      />
      <Select
        aria-label="提问方向"
        value={filter.direction}
        onChange={(event) => onChange({ ...filter, direction: event.target.value })}
      >
        <option value={ANY_DIRECTION}>全部方向</option>
        {Array.from(directions, (direction) => (
          <option key={direction} value={direction}>
            {directionBadge(direction).label}
          </option>
        ))}
      </Select>
      <Select
        aria-label="目标状态"
        value={filter.goal}
        onChange={(event) =>
          onChange({ ...filter, goal: event.target.value as QuestionFilter['goal'] })
        }
      >
        <Options of={GOALS} />
      </Select>
    </>
  )
}
