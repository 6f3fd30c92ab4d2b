import type { ReactNode } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import {
  requireUserRecord,
  userDisplayName,
  type Role,
  type UserRecord,
} from '../../contracts/accounts/user-record.ts'
import { parseUserQuota } from '../../domain/user-quota.ts'
import { WalletDisplay } from '../wallets/WalletDisplay.tsx'
import { hasWallets } from '../wallets/WalletProvider.tsx'
import { getSessionUser } from '../../session/session-store.ts'
import { useResource } from '../../ui/hooks/use-resource.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { Chip } from '../../ui/status/Chip.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { Note } from '../../ui/status/Note.tsx'
import { accountExpiry } from './account-expiry.ts'
import { ChangePasswordForm } from './ChangePasswordForm.tsx'

/** The signed-in account: who it is, what it holds, and its password. */
export function AccountInfoPanel() {
  const { user, error } = useOwnRecord()
  if (!user) return <Note>请重新登录后查看账户信息。</Note>
  return (
    <div className="grid max-w-190 gap-4">
      <AccountCard user={user} error={error} />
      {hasWallets(user.role) && (
        <>
          <WalletDisplay />
          <Note>
            算力余额与媒体余额分开使用，不会合并，也不能互相折算。媒体余额是平台内的投放额度，不是可以提现的现金。
          </Note>
        </>
      )}
      <ChangePasswordForm />
    </div>
  )
}

/** The record from the sign-in, until the service has given a fresh one. */
function useOwnRecord(): { user: UserRecord | undefined; error: string } {
  const stored = getSessionUser()
  const { data, error } = useResource(
    'own-record',
    (signal) => ConsoleApi.me({ signal }).then(requireUserRecord),
    { failure: '账户信息读取失败', enabled: stored !== undefined },
  )
  return { user: data?.id === stored?.id ? data : stored, error }
}

const ROLE_NAMES: Readonly<Record<Role, string>> = {
  client: '客户端账号',
  partner: '合伙人',
  agent: '代理商',
  platform: '平台管理员',
  user: '用户',
}

function AccountCard({ user, error }: { user: UserRecord; error: string }) {
  const expiry = accountExpiry(user)
  const quota = parseUserQuota(user.maxUsers)
  return (
    <Card
      title="账户信息"
      description="查看当前账号的基础信息和账号有效期"
      actions={
        expiry.expired ? <Chip tone="danger">已过期</Chip> : <Chip tone="success">正常</Chip>
      }
    >
      {error && (
        <div className="border-b border-line px-5 py-3">
          <InlineMessage ok={false} text={`${error}，当前显示登录时的资料`} />
        </div>
      )}
      <dl className="vyr-figures grid-cols-2">
        <Fact name="账号">{userDisplayName(user)}</Fact>
        <Fact name="角色">{ROLE_NAMES[user.role]}</Fact>
        <Fact name="手机号">{user.phone || '-'}</Fact>
        <Fact name="账号有效期">
          <span className={expiry.expired ? 'text-danger' : undefined}>
            {expiryDate(user.expiresAt)} <small className="cap">{expiry.text}</small>
          </span>
        </Fact>
        {user.role === 'partner' && (
          <>
            <Fact name="可创建用户数量">
              {user.userCount ?? 0} / {quota || '不限制'}
            </Fact>
            <Fact name="模型配置">{user.independentModel ? '独立模型' : '继承代理商'}</Fact>
          </>
        )}
      </dl>
    </Card>
  )
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="px-5 py-3">
      <dt className="soft dense">{name}</dt>
      <dd className="num font-semibold wrap-anywhere">{children}</dd>
    </div>
  )
}

function expiryDate(expiresAt = ''): string {
  const date = new Date(expiresAt)
  return Number.isNaN(date.getTime()) ? '永久有效' : date.toLocaleDateString('zh-CN')
}
