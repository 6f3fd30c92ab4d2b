import { useState, type ReactNode } from 'react'
import type { MonitorTask } from '../../../contracts/monitoring/monitor-records.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'

export interface BrandChanges {
  brandName: string
  brandDomain: string
  expectedVersion: number
}

interface BrandEditDialogProps {
  task: MonitorTask
  /** What the change does to the answers that are already there. */
  note: string
  message?: ReactNode
  busy: boolean
  onSave: (changes: BrandChanges) => void
  onClose: () => void
}

/** Changes the brand that a monitoring task looks for. */
export function BrandEditDialog({
  task,
  note,
  message,
  busy,
  onSave,
  onClose,
}: BrandEditDialogProps) {
  const [name, setName] = useState(task.brandName)
  const [domain, setDomain] = useState(task.brandDomain)
  return (
    <ModalDialog
      title="编辑监控品牌"
      width={420}
      closeLabel="关闭弹窗"
      busy={busy}
      onClose={onClose}
    >
      <form
        className="contents"
        onSubmit={(event) => {
          event.preventDefault()
          onSave({
            brandName: name.trim(),
            brandDomain: domain.trim(),
            expectedVersion: task.version,
          })
        }}
      >
        <fieldset className="grid gap-3" disabled={busy}>
          {message}
          <Field label="品牌名称">
            <Input data-autofocus value={name} onChange={(event) => setName(event.target.value)} />
          </Field>
          <Field label="品牌网址" hint={note}>
            <Input
              placeholder="https://"
              value={domain}
              onChange={(event) => setDomain(event.target.value)}
            />
          </Field>
        </fieldset>
        <div className="vyr-feedback-actions">
          <Button disabled={busy} onClick={onClose}>
            取消
          </Button>
          <Button type="submit" kind="primary" busy={busy} disabled={name.trim() === ''}>
            {busy ? '保存中…' : '保存'}
          </Button>
        </div>
      </form>
    </ModalDialog>
  )
}
