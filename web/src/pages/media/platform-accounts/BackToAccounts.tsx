import { BackButton } from '../../../ui/layout/BackLink.tsx'
import type { AccountsPage } from './use-accounts-page.ts'

export function BackToAccounts({ page }: { page: AccountsPage }) {
  return (
    <BackButton disabled={page.auth.busy} onClick={() => void page.goBack()}>
      返回平台账号
    </BackButton>
  )
}
