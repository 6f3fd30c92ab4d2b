import { useState } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'

interface QuestionFormProps {
  question: string
  busy: boolean
  onSave: (text: string) => void
  onCancel: () => void
}

export function QuestionForm({ question, busy, onSave, onCancel }: QuestionFormProps) {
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
