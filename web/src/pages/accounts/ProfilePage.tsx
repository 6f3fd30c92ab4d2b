import { AccountInfoPanel } from '../../app/AccountInfoPanel.tsx'
import { getSessionUser } from '../../session/session-store.ts'
import { PageHeader } from '../../ui/PageHeader.tsx'

export function ProfilePage() {
  return (
    <>
      <PageHeader title="个人信息" description="查看账号资料，维护登录密码" />
      <AccountInfoPanel key={getSessionUser()?.id} />
    </>
  )
}
