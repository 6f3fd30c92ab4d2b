import { useState, type ClipboardEvent } from 'react'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { InlineForm } from '../../../ui/controls/InlineForm.tsx'

interface AddQuestionsFormProps {
  busy: boolean
  /** Keyword and questions have to be read first. */
  locked: boolean
  /** Tells whether the questions were added. */
  onAdd: (typed: string) => Promise<boolean>
  onClose: () => void
}

export function AddQuestionsForm({ busy, locked, onAdd, onClose }: AddQuestionsFormProps) {
  const [typed, setTyped] = useState('')
  const add = async () => {
    if (await onAdd(typed)) setTyped('')
  }
  return (
    <Card padded>
      <InlineForm
        className="flex flex-wrap items-end gap-2"
        busy={busy}
        onSubmit={() => void add()}
        onCancel={onClose}
      >
        <Field
          className="flex-1 basis-80"
          label="输入提问词，多个提问词用逗号或换行分隔，回车或点击添加"
        >
          <Input
            ref={focusOnMount}
            placeholder="输入提问词，按回车添加..."
            disabled={busy}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            onPaste={keepLinesApart}
          />
        </Field>
        <Button type="submit" kind="primary" soft busy={busy} disabled={locked}>
          {busy ? '添加中…' : '添加'}
        </Button>
      </InlineForm>
    </Card>
  )
}

/** A field of one line drops pasted line breaks, and two questions would become one. */
function keepLinesApart(event: ClipboardEvent): void {
  const lines = event.clipboardData.getData('text/plain').trim()
  if (!/[\r\n]/u.test(lines)) return
  event.preventDefault()
  document.execCommand('insertText', false, lines.replace(/[\r\n]+/gu, '，'))
}
