import type { ReactNode } from 'react'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { IconButton } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import type { Column } from '../../../ui/lists/DataTable.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { GoalButton } from './GoalButton.tsx'
import { QuestionForm, type QuestionEdit } from './QuestionForm.tsx'
import type { QuestionWrites } from './use-question-writes.ts'

/** What a table of questions needs to select and change its rows. */
export interface QuestionRowsProps {
  questions: readonly QuestionRecord[]
  selected: readonly string[]
  onSelect: (selected: string[]) => void
  /** A change is on its way: no other can begin. */
  busy: boolean
  /** The question whose text is being edited. */
  editing: QuestionEdit | undefined
  onEdit: (edit: QuestionEdit | undefined) => void
  writes: QuestionWrites
}

type QuestionColumn = Column<QuestionRecord>

/** The columns that all tables of questions have. `badges` stand behind a question's text. */
export function questionColumns(
  rows: QuestionRowsProps,
  selectAllLabel: string,
  badges?: (question: QuestionRecord) => ReactNode,
): Record<'choice' | 'text' | 'goal' | 'actions', QuestionColumn> {
  const { selected, onSelect, busy, editing, onEdit, writes } = rows
  const ids = rows.questions.map(({ id }) => id)
  const state = groupSelectionState(selected, ids)
  const isEdited = ({ id }: QuestionRecord) => id === editing?.opened.id

  return {
    choice: {
      title: '选择',
      width: 48,
      head: (
        <CheckBox
          aria-label={selectAllLabel}
          checked={state === 'all'}
          mixed={state === 'partial'}
          disabled={busy}
          onChange={() => onSelect(toggleGroupSelection(selected, ids))}
        />
      ),
      render: ({ id, question }) => (
        <CheckBox
          aria-label={`选择提问词 ${question}`}
          checked={selected.includes(id)}
          disabled={busy}
          onChange={() => onSelect(toggleGroupSelection(selected, [id]))}
        />
      ),
    },
    text: {
      title: '提问词',
      long: true,
      render: (question) =>
        editing && isEdited(question) ? (
          <QuestionForm edit={editing} writes={writes} busy={busy} onEdit={onEdit} />
        ) : (
          <div>
            {question.question}{' '}
            <span className="cap muted whitespace-nowrap">
              {badges?.(question)}
              {question.source === 'manual' ? '手动' : 'AI生成'}
            </span>
          </div>
        ),
    },
    goal: {
      title: '状态',
      width: 128,
      render: (question) =>
        !isEdited(question) && (
          <GoalButton
            achieved={question.goalAchieved}
            disabled={busy}
            onClick={() => void writes.toggleGoal(question)}
          />
        ),
    },
    actions: {
      title: '操作',
      width: 96,
      end: true,
      render: (question) =>
        !isEdited(question) && (
          <div className="vyr-row-actions">
            <IconButton
              icon="pencil"
              label="编辑提问词"
              disabled={busy}
              onClick={() => onEdit({ opened: question, typed: question.question })}
            />
            <IconButton
              icon="trash-2"
              label="删除提问词"
              disabled={busy}
              onClick={() => void writes.remove(question)}
            />
          </div>
        ),
    },
  }
}
