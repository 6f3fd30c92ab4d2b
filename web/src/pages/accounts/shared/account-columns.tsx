import { userDisplayName, type UserRecord } from '../../../contracts/accounts/user-record.ts'
import { formatAmount } from '../../../contracts/funds/money.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { accountExpiry } from '../../../features/account/account-expiry.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Icon } from '../../../ui/Icon.tsx'
import type { Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'

/** The columns that the lists of agents, partners and users have in common. */
export const ACCOUNT_COLUMNS = {
  name: { title: '用户名', render: (account) => <AccountName account={account} /> },
  phone: { title: '手机号', render: ({ phone }) => <span className="num">{phone || '-'}</span> },
  status: { title: '状态', render: ({ status }) => <StatusBadge status={status} /> },
  expiry: { title: '账号有效期', render: (account) => <Expiry account={account} /> },
  credit: {
    title: '算力',
    end: true,
    render: ({ role, creditBalance = 0 }) =>
      role === 'client' ? '-' : creditBalance.toLocaleString('zh-CN'),
  },
  media: {
    title: '媒体余额',
    end: true,
    render: ({ role, mediaBalance = 0 }) => (role === 'client' ? '-' : formatAmount(mediaBalance)),
  },
  created: { title: '创建时间', render: ({ createdAt }) => <DayAndTime time={createdAt} /> },
} satisfies Record<string, Column<UserRecord>>

function AccountName({ account }: { account: UserRecord }) {
  return (
    <b className="block max-w-56 truncate" title={userDisplayName(account)}>
      {account.username}
    </b>
  )
}

function StatusBadge({ status }: { status?: string }) {
  return status === 'disabled' ? (
    <Chip tone="danger" data-account-status={status}>
      禁用
    </Chip>
  ) : (
    <Chip tone="success" look="bare" data-account-status={status}>
      启用
    </Chip>
  )
}

function Expiry({ account }: { account: UserRecord }) {
  const { text, expired } = accountExpiry(account)
  return (
    <span className={classNames('num inline-flex items-center gap-1', expired && 'text-danger')}>
      <Icon name="clock" size={14} />
      {text}
    </span>
  )
}

function DayAndTime({ time }: { time?: string }) {
  const [day, clock] = localTime(time).split(' ')
  if (!day) return '-'
  return (
    <span className="num">
      {day} <small>{clock}</small>
    </span>
  )
}
