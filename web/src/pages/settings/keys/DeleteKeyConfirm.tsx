import { useEffect, useRef } from 'react'
import type { DeveloperKeyRecord } from '../../../contracts/settings/developer-keys.ts'
import { Button } from '../../../ui/controls/Button.tsx'

interface DeleteKeyConfirmProps {
  record: DeveloperKeyRecord
  /** It is a key that may stem from a create in doubt. */
  revoke: boolean
  /** What clients read with it. */
  synced: string
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function DeleteKeyConfirm({
  record,
  revoke,
  synced,
  busy,
  onCancel,
  onConfirm,
}: DeleteKeyConfirmProps) {
  const cancel = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    const opener = document.activeElement
    cancel.current?.focus()
    return () => {
      if (opener instanceof HTMLElement) opener.focus()
    }
  }, [])

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape rises from its buttons
    <div
      role="group"
      aria-label="确认删除 API Key"
      className="vyr-evidence grid gap-2 border-danger-line"
      onKeyDown={({ key }) => {
        if (key === 'Escape' && !busy) onCancel()
      }}
    >
      <h3>{revoke ? '撤销待核对的新 Key' : '删除 API Key'}</h3>
      <p className="soft dense wrap-anywhere">
        确定删除「{record.name}」（前缀 {record.keyPrefix}）？删除后使用该 Key
        的桌面客户端将无法继续同步{synced}。
      </p>
      <div className="vyr-actions">
        <Button ref={cancel} small disabled={busy} onClick={onCancel}>
          取消
        </Button>
        <Button small kind="danger" busy={busy} onClick={onConfirm}>
          确认删除
        </Button>
      </div>
    </div>
  )
}
