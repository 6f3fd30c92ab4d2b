import { AccountInfoPanel } from '../../features/account/AccountInfoPanel.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'

export function ProfilePage() {
  return (
    <>
      <PageHeader title="个人信息" description="查看账号资料，维护登录密码" />
      <AccountInfoPanel />
    </>
  )
}
