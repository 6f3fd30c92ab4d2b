import { useState, type ClipboardEvent } from 'react'
import { focusOnMount } from '../../app/focus-on-mount.ts'
import { Button } from '../../ui/Button.tsx'
import { Card } from '../../ui/Card.tsx'
import { Field, Input } from '../../ui/Field.tsx'

interface AddQuestionsFormProps {
  busy: boolean
  /** Tells whether the questions were added. */
  onAdd: (typed: string) => Promise<boolean>
}

export function AddQuestionsForm({ busy, onAdd }: AddQuestionsFormProps) {
  const [typed, setTyped] = useState('')
  const add = async () => {
    if (await onAdd(typed)) setTyped('')
  }
  return (
    <Card padded>
      <form
        className="flex flex-wrap items-end gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          void add()
        }}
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
        <Button type="submit" kind="primary" soft busy={busy}>
          {busy ? '添加中…' : '添加'}
        </Button>
      </form>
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
