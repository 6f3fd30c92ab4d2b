import { Link } from 'react-router'
import { path } from '../../../api/call.ts'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { questionColumns, type QuestionRowsProps } from './question-columns.tsx'
import { questionDirectionLabel } from './question-directions.ts'
import type { SortOrder } from './question-list.ts'

const QUESTION_SORT_COLUMNS = [
  { key: 'articleCount', title: '文章数' },
  { key: 'competitorCount', title: '竞品数', page: '/competitors', hint: '查看该提问词关联竞品' },
  {
    key: 'citationSourceCount',
    title: '引用源数',
    page: '/citation-sources',
    hint: '查看该提问词关联引用源',
  },
] as const

interface QuestionTableProps extends QuestionRowsProps {
  order: SortOrder | undefined
  onSort: (order: SortOrder) => void
}

export function QuestionTable({ order, onSort, ...rows }: QuestionTableProps) {
  const { choice, text, goal, actions } = questionColumns(
    rows,
    '全选当前页提问词',
    ({ direction }) => `${questionDirectionLabel(direction)} · `,
  )
  const owner: Column<QuestionRecord> = {
    title: '归属关键词',
    render: ({ keyword }) => (
      <span className="block max-w-40 truncate" title={keyword}>
        {keyword}
      </span>
    ),
  }
  const counts = QUESTION_SORT_COLUMNS.map((count): Column<QuestionRecord> => {
    const { key, title } = count
    const isKey = order?.key === key
    const isDescending = isKey && order.descending
    return {
      title,
      end: true,
      head: (
        <button
          type="button"
          data-quick
          className="vyr-sort"
          aria-pressed={isKey}
          aria-label={`按${title}${isDescending ? '正序' : '倒序'}排序`}
          onClick={() => onSort({ key, descending: !isDescending })}
        >
          {title}
          <Icon name={isKey && !isDescending ? 'chevron-up' : 'chevron-down'} size={14} />
        </button>
      ),
      render: (question) =>
        'page' in count ? (
          <Link
            className="inline-block min-w-6"
            title={count.hint}
            to={count.page + path`?question=${question.question}`}
          >
            {question[key]}
          </Link>
        ) : (
          question[key]
        ),
    }
  })

  return (
    <DataTable
      label="提问词列表"
      columns={[choice, text, owner, goal, ...counts, actions]}
      rows={rows.questions}
      rowKey={({ id }) => id}
      rowProps={({ id }) => ({ className: rows.selected.includes(id) ? 'is-selected' : undefined })}
    />
  )
}
