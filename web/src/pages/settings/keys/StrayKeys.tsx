import type { DeveloperKeyRecord } from '../../../contracts/settings/developer-keys.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { DeveloperKeys } from './use-developer-keys.ts'

interface StrayKeysProps {
  handle: DeveloperKeys
  onDelete: (key: DeveloperKeyRecord) => void
}

/** Names the live keys whose text nobody may have seen. They block nothing: another tab may own them. */
export function StrayKeys({ handle: { view, busy }, onDelete }: StrayKeysProps) {
  const strays = view.keys?.filter(
    ({ id, status }) => status === 'active' && view.strayIds.includes(id),
  )
  if (!strays?.length) return null
  return (
    <Note tone="warning" role="group" aria-label="多出的同名 Key">
      <div className="grid justify-items-start gap-2 wrap-anywhere">
        <p role="status">
          {`创建期间另有 ${strays.length} 个同名 Key 新增且仍在启用，可能由连接中断后的重复请求产生。如果不是您在别处创建的，请删除。`}
        </p>
        {strays.map((key) => (
          <div key={key.id} className="vyr-actions">
            {key.name} · {key.keyPrefix}…
            <Button small soft kind="danger" disabled={busy} onClick={() => onDelete(key)}>
              删除此 Key
            </Button>
          </div>
        ))}
      </div>
    </Note>
  )
}
