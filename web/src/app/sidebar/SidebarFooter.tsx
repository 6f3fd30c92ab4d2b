import { Link } from 'react-router'
import { userDisplayName, type UserRecord } from '../../contracts/accounts/user-record.ts'
import { WalletDisplay } from '../../features/wallets/WalletDisplay.tsx'
import { hasWallets } from '../../features/wallets/WalletProvider.tsx'
import { readOperatorSession } from '../../session/session-store.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { accountExpiry } from '../../features/account/account-expiry.ts'
import { SidebarTools } from './SidebarTools.tsx'
import { uiLabels } from './ui-labels.ts'
import { useSignOut } from '../sign-in/use-sign-out.ts'

export interface SidebarFooterProps {
  user: UserRecord
  collapsed: boolean
  onCollapse?: () => void
}

/** Who is signed in, what the account holds, and the ways out of it. */
export function SidebarFooter({ user, collapsed, onCollapse }: SidebarFooterProps) {
  const { exiting, exitError, returnToOperator, signOut } = useSignOut()
  // Whoever works with a model of their own spends no credit here.
  const showCredit = user.role === 'user' || (user.role === 'partner' && !user.independentModel)

  return (
    <div className="vyr-side-foot">
      <Profile user={user} collapsed={collapsed} showExpiry={hasWallets(user.role)} />
      <WalletDisplay compact={!collapsed} iconOnly={collapsed} showCredit={showCredit} />
      {readOperatorSession() && (
        <Button
          small
          className="w-full px-0"
          aria-label={uiLabels.exitImpersonate}
          title={uiLabels.exitImpersonate}
          disabled={exiting}
          onClick={() => void returnToOperator()}
        >
          {exitLabel(collapsed, exiting)}
        </Button>
      )}
      {exitError && (
        <p className="vyr-side-error err" role="alert">
          {exitError}
        </p>
      )}
      <SidebarTools
        role={user.role}
        collapsed={collapsed}
        onSignOut={() => void signOut()}
        onCollapse={onCollapse}
      />
    </div>
  )
}

function exitLabel(collapsed: boolean, exiting: boolean): string {
  if (collapsed) return exiting ? '退出中' : '退出'
  return exiting ? '正在退出…' : uiLabels.exitImpersonate
}

function Profile(props: { user: UserRecord; collapsed: boolean; showExpiry: boolean }) {
  const { user, collapsed, showExpiry } = props
  const name = userDisplayName(user)
  const expiry = accountExpiry(user)
  return (
    <Link to="/profile" className="vyr-side-user" aria-label="个人信息" title="查看个人信息">
      <span className="vyr-avatar">{Array.from(name)[0]}</span>
      {!collapsed && (
        <span className="min-w-0 grow">
          <span className="block truncate">{name}</span>
          <span className={`cap ${showExpiry && expiry.expired ? 'err' : 'muted'}`}>
            {showExpiry ? `有效期：${expiry.text}` : '个人信息'}
          </span>
        </span>
      )}
    </Link>
  )
}
