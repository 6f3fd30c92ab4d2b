import { ConsoleApi } from '../../../api/index.ts'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'
import type { QuestionWrites } from './use-question-writes.ts'

/** It outlasts the row, which a search or another page of the list takes away. */
export interface QuestionEdit {
  /** The question as it was when the edit began. */
  opened: QuestionRecord
  typed: string
}

interface QuestionFormProps {
  edit: QuestionEdit
  writes: QuestionWrites
  busy: boolean
  onEdit: (edit: QuestionEdit | undefined) => void
}

export function QuestionForm({ edit, writes, busy, onEdit }: QuestionFormProps) {
  const { opened, typed } = edit
  const close = () => onEdit(undefined)
  const { save, newer } = useRecordSave({
    record: opened,
    read: () => writes.read(opened.id),
    version: ({ question }) => question,
  })
  const question = typed.trim()

  const submit = async () => {
    if (question === '') return
    const isDone = await writes.edit((step) =>
      save(step, {
        send: ({ question: expectedQuestion }) =>
          ConsoleApi.updateQuestion(opened.id, { question, expectedQuestion }),
        holds: (stored) => stored.question === question,
      }),
    )
    if (isDone) close()
  }

  return (
    <InlineForm
      className="flex flex-wrap gap-2"
      busy={busy}
      onSubmit={() => void submit()}
      onCancel={close}
    >
      <Input
        small
        className="w-auto flex-1 basis-40"
        aria-label="提问词"
        ref={focusUnlessTyping}
        disabled={busy}
        value={typed}
        onChange={(event) => onEdit({ opened, typed: event.target.value })}
      />
      <Button small type="submit" kind="primary" soft disabled={busy || question === ''}>
        保存
      </Button>
      <Button small disabled={busy} onClick={close}>
        取消
      </Button>
      {newer && <p className="cap w-full text-warning">最新内容：{newer.question}</p>}
    </InlineForm>
  )
}

/** The row may also come back while the user is typing a search. */
function focusUnlessTyping(field: HTMLInputElement | null): void {
  if (!document.activeElement?.matches('input')) field?.focus()
}
