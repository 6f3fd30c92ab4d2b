import type { LoginGroup } from '../../../contracts/accounts/login-group.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Note } from '../../../ui/status/Note.tsx'

interface NewerLinksProps {
  group: LoginGroup
  onApply: () => void
}

/** Somebody else has saved other links than those from which the user chose. */
export function NewerLinks({ group, onApply }: NewerLinksProps) {
  const { clientAccounts, defaultClientAccountId, platformAccountLimit } = group
  const names = clientAccounts.map(({ id, username }) =>
    id === defaultClientAccountId ? `${username}（默认）` : username,
  )
  return (
    <Note tone="warning" role="status">
      {`关联配置已在别处修改。现在关联：${names.join('、') || '无'}；每台电脑的平台账号上限：${platformAccountLimit}。`}
      再次保存会改为你的选择。
      <Button small onClick={onApply}>
        改用现在的配置
      </Button>
    </Note>
  )
}
