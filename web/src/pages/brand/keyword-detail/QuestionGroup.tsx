import { DataTable } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { questionColumns, type QuestionRowsProps } from '../questions/question-columns.tsx'
import { directionBadge } from '../questions/question-directions.ts'

/** The questions of one direction, below a row that selects them all. */
export function QuestionGroup({ direction, ...rows }: QuestionRowsProps & { direction: string }) {
  const badge = directionBadge(direction)
  const { choice, text, goal, actions } = questionColumns(rows, `选择${badge.label}全部提问词`)
  const head = (
    <>
      <Chip className={badge.className}>{badge.label}</Chip> {rows.questions.length} 个提问词
    </>
  )
  return (
    <DataTable
      label={`${badge.label}提问词`}
      columns={[choice, { ...text, head }, goal, actions]}
      rows={rows.questions}
      rowKey={({ id }) => id}
      rowProps={({ id }) => ({ className: rows.selected.includes(id) ? 'is-selected' : undefined })}
    />
  )
}
