import { useState } from 'react'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { Button, IconButton } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { directionBadge } from './question-directions.ts'

interface QuestionGroupProps {
  direction: string
  questions: readonly QuestionRecord[]
  selected: readonly string[]
  onSelect: (selected: string[]) => void
  /** A change is on its way: no other can begin. */
  busy: boolean
  /** The question whose text is being edited. */
  editing: string | undefined
  onEdit: (questionId: string | undefined) => void
  onSave: (question: QuestionRecord, text: string) => void
  onToggleGoal: (question: QuestionRecord) => void
  onDelete: (question: QuestionRecord) => void
}

/** The questions of one direction, below a row that selects them all. */
export function QuestionGroup({
  direction,
  questions,
  selected,
  onSelect,
  busy,
  editing,
  onEdit,
  onSave,
  onToggleGoal,
  onDelete,
}: QuestionGroupProps) {
  const badge = directionBadge(direction)
  const ids = questions.map(({ id }) => id)
  const state = groupSelectionState(selected, ids)
  const isEdited = ({ id }: QuestionRecord) => id === editing

  const columns: Column<QuestionRecord>[] = [
    {
      title: '选择',
      width: 48,
      head: (
        <CheckBox
          aria-label={`选择${badge.label}全部提问词`}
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
    {
      title: '提问词',
      head: (
        <>
          <Chip className={badge.className}>{badge.label}</Chip> {questions.length} 个提问词
        </>
      ),
      long: true,
      render: (question) =>
        isEdited(question) ? (
          <QuestionForm
            question={question.question}
            busy={busy}
            onSave={(text) => onSave(question, text)}
            onCancel={() => onEdit(undefined)}
          />
        ) : (
          <>
            {question.question}{' '}
            <span className="cap muted whitespace-nowrap">
              {question.source === 'manual' ? '手动' : 'AI生成'}
            </span>
          </>
        ),
    },
    {
      title: '状态',
      width: 128,
      render: (question) =>
        !isEdited(question) && (
          <GoalButton
            achieved={question.goalAchieved}
            disabled={busy}
            onClick={() => onToggleGoal(question)}
          />
        ),
    },
    {
      title: '操作',
      width: 96,
      end: true,
      render: (question) =>
        !isEdited(question) && (
          <>
            <IconButton
              icon="pencil"
              label="编辑提问词"
              disabled={busy}
              onClick={() => onEdit(question.id)}
            />
            <IconButton
              icon="trash-2"
              label="删除提问词"
              disabled={busy}
              onClick={() => onDelete(question)}
            />
          </>
        ),
    },
  ]

  return (
    <DataTable
      label={`${badge.label}提问词`}
      columns={columns}
      rows={questions}
      rowKey={({ id }) => id}
      rowProps={({ id }) => ({ className: selected.includes(id) ? 'is-selected' : undefined })}
    />
  )
}

interface GoalButtonProps {
  achieved: boolean
  disabled: boolean
  onClick: () => void
}

function GoalButton({ achieved, disabled, onClick }: GoalButtonProps) {
  return (
    <button
      type="button"
      className="flex min-h-6 items-center"
      title={achieved ? '取消目标达成' : '标记目标达成'}
      disabled={disabled}
      onClick={onClick}
    >
      {achieved ? <Chip tone="success">目标达成</Chip> : <Chip>未达成</Chip>}
    </button>
  )
}

interface QuestionFormProps {
  question: string
  busy: boolean
  onSave: (text: string) => void
  onCancel: () => void
}

function QuestionForm({ question, busy, onSave, onCancel }: QuestionFormProps) {
  const [text, setText] = useState(question)
  return (
    <InlineForm
      className="flex flex-wrap gap-2"
      busy={busy}
      onSubmit={() => onSave(text)}
      onCancel={onCancel}
    >
      <Input
        small
        className="w-auto flex-1 basis-40"
        aria-label="提问词"
        ref={focusOnMount}
        disabled={busy}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <Button small type="submit" kind="primary" soft disabled={busy || text.trim() === ''}>
        保存
      </Button>
      <Button small disabled={busy} onClick={onCancel}>
        取消
      </Button>
    </InlineForm>
  )
}
