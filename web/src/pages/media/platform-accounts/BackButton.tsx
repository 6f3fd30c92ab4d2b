import { Button } from '../../../ui/controls/Button.tsx'
import type { AccountsPage } from './use-accounts-page.ts'

export function BackButton({ page }: { page: AccountsPage }) {
  return (
    <Button
      kind="quiet"
      icon="chevron-left"
      disabled={page.auth.busy}
      onClick={() => void page.goBack()}
    >
      返回平台账号
    </Button>
  )
}
