import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import { userDisplayName, type UserRecord } from '../../../contracts/accounts/user-record.ts'
import { formatAmount } from '../../../contracts/funds/money.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { allowedFundsActions } from '../../../features/funds/funds-attempt.ts'
import { canViewLedgerOf } from '../../../features/funds/ledger/ledger-access.ts'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { expiryDate, isActive } from '../shared/account-list.ts'
import { RowButton } from '../shared/RowButton.tsx'
import { isChannel } from './account-form.ts'
import { accountStatusLabel } from './account-status.ts'

export type DirectoryAction = 'login' | 'funds' | 'credit' | 'media' | 'edit' | 'status'

export interface DirectoryRowProps {
  actor: UserRecord
  locked: boolean
  onAction: (action: DirectoryAction, account: UserRecord) => void
}

interface DirectoryTableProps extends DirectoryRowProps {
  accounts: readonly UserRecord[]
  /** Display names by account id. */
  names: ReadonlyMap<string | undefined, string>
}

const STATUS_LOOKS = {
  正常: { tone: 'success', look: 'bare' },
  已到期: { tone: 'warning', icon: 'clock' },
  已停用: { tone: 'neutral' },
} as const

export function DirectoryTable({ accounts, names, ...row }: DirectoryTableProps) {
  const ownerOf = ({ agentId, partnerId }: UserRecord) => {
    if (partnerId) return names.get(partnerId) ?? '合伙人'
    return agentId ? (names.get(agentId) ?? '代理商') : '平台直属'
  }

  const columns: Column<UserRecord>[] = [
    {
      title: '账号',
      render: (account) => (
        <div>
          <b className="block max-w-56 truncate" title={userDisplayName(account)}>
            {userDisplayName(account)}
          </b>
          <small className="num">{describeAccount(account, row.actor)}</small>
        </div>
      ),
    },
    {
      title: '角色 / 归属',
      render: (account) => (
        <div>
          {ROLE_LABELS[account.role]}
          <small className="max-w-32 truncate" title={ownerOf(account)}>
            {ownerOf(account)}
          </small>
        </div>
      ),
    },
    {
      title: '状态',
      render: (account) => {
        const label = accountStatusLabel(account)
        return <Chip {...STATUS_LOOKS[label]}>{label}</Chip>
      },
    },
    {
      title: '有效期',
      render: (account) => <span className="num">{expiryDate(account) || '—'}</span>,
    },
    {
      title: '网页用户',
      end: true,
      render: ({ role, userCount = 0, maxUsers }) =>
        isChannel(role) ? `${userCount} / ${maxUsers || '不限'}` : '—',
    },
    {
      title: '可用余额',
      end: true,
      render: ({ creditBalance, mediaBalance }) => (
        <div>
          {formatAmount(creditBalance)} 算力
          <small>媒体 {formatAmount(mediaBalance)} 元</small>
        </div>
      ),
    },
    { title: '操作', end: true, render: (account) => <RowButtons account={account} {...row} /> },
  ]
  return <DataTable label="账号目录" columns={columns} rows={accounts} rowKey={({ id }) => id} />
}

function describeAccount(account: UserRecord, actor: UserRecord): string {
  const { id, role, phone, independentModel, platformAccountLimit = 1 } = account
  return dotted(
    phone || '未填写电话',
    role === 'client' ? `每平台 ${platformAccountLimit} 个账号` : id === actor.id && '当前账号',
    independentModel && role === 'user' && '独立模型 API',
    independentModel && role === 'partner' && '独立模型',
  )
}

function RowButtons({
  account,
  actor,
  locked,
  onAction,
}: DirectoryRowProps & { account: UserRecord }) {
  const button = (action: DirectoryAction, name: string) => ({
    'aria-label': `${name} ${userDisplayName(account)}`,
    onClick: () => onAction(action, account),
  })
  const toggle = isActive(account) ? '停用' : '启用'
  return (
    <fieldset
      className="vyr-row-actions ml-auto max-[1420px]:w-60 max-[1420px]:flex-wrap max-[700px]:flex-1"
      disabled={locked}
    >
      {account.role === 'user' && (
        <RowButton onClick={() => onAction('login', account)}>统一登录</RowButton>
      )}
      {allowedFundsActions(actor, account).length > 0 && (
        <RowButton {...button('funds', '资金操作')}>算力 / 资金</RowButton>
      )}
      {canViewLedgerOf(actor, account) && (
        <>
          <RowButton {...button('credit', '算力明细')}>算力明细</RowButton>
          <RowButton {...button('media', '媒体明细')}>媒体明细</RowButton>
        </>
      )}
      <RowButton {...button('edit', '编辑')}>编辑</RowButton>
      <RowButton
        danger={isActive(account)}
        disabled={account.id === actor.id}
        {...button('status', toggle)}
      >
        {toggle}
      </RowButton>
    </fieldset>
  )
}
