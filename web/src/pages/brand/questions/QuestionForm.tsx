import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'
import type { QuestionWrites } from './use-question-writes.ts'

interface QuestionFormProps {
  question: QuestionRecord
  writes: QuestionWrites
  busy: boolean
  onClose: () => void
}

export function QuestionForm({ question: opened, writes, busy, onClose }: QuestionFormProps) {
  const [typed, setTyped] = useState(opened.question)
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
    if (isDone) onClose()
  }

  return (
    <InlineForm
      className="flex flex-wrap gap-2"
      busy={busy}
      onSubmit={() => void submit()}
      onCancel={onClose}
    >
      <Input
        small
        className="w-auto flex-1 basis-40"
        aria-label="提问词"
        ref={focusOnMount}
        disabled={busy}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button small type="submit" kind="primary" soft disabled={busy || question === ''}>
        保存
      </Button>
      <Button small disabled={busy} onClick={onClose}>
        取消
      </Button>
      {newer && <p className="cap w-full text-warning">最新内容：{newer.question}</p>}
    </InlineForm>
  )
}
