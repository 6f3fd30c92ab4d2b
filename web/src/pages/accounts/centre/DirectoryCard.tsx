import { useState, type ReactNode } from 'react'
import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import { ROLE_LABELS } from '../../../contracts/accounts/roles.ts'
import { userDisplayName, type Role } from '../../../contracts/accounts/user-record.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { ACCOUNT_STATUS_LABELS, accountStatusLabel, isAccountEffective } from './account-status.ts'
import { DirectoryTable, type DirectoryRowProps } from './DirectoryTable.tsx'

interface RoleFilterProps {
  directory: AccountDirectory
  role?: Role
  onRoleChange: (role?: Role) => void
}

interface DirectoryCardProps extends RoleFilterProps, DirectoryRowProps {
  source: Pick<Resource<AccountDirectory>, 'data' | 'error' | 'reading' | 'reload'>
  /** Stands in the toolbar, before its refresh button. */
  tools: ReactNode
}

export function RoleCards({ directory, role: chosen, onRoleChange }: RoleFilterProps) {
  if (directory.creatableRoles.length === 0) return null
  return (
    <Card className="vyr-figures grid-cols-[repeat(auto-fit,minmax(124px,1fr))]">
      {directory.creatableRoles.map((role) => {
        const accounts = directory.accounts.filter((account) => account.role === role)
        return (
          <button
            key={role}
            type="button"
            className="vyr-stat items-baseline gap-x-2 text-left -outline-offset-2 hover:bg-hover aria-pressed:bg-accent-soft wide:grid-cols-[auto_1fr]"
            aria-pressed={role === chosen}
            onClick={() => onRoleChange(role === chosen ? undefined : role)}
          >
            <span className="col-span-full">{ROLE_LABELS[role]}</span>
            <b>{accounts.length}</b>
            <small>{accounts.filter(isAccountEffective).length} 个正常</small>
          </button>
        )
      })}
    </Card>
  )
}

export function DirectoryCard(props: DirectoryCardProps) {
  const { directory, role, onRoleChange, source, tools, ...row } = props
  const { reading, reload } = source
  const { accounts, parents, creatableRoles } = directory
  const [status, setStatus] = useState('')
  const names = new Map<string | undefined, string>(
    [...parents, ...accounts, row.actor].map((account) => [account.id, userDisplayName(account)]),
  )
  const { items, search, pager } = useFilteredPaging(
    accounts
      .filter((account) => !role || account.role === role)
      .filter((account) => !status || accountStatusLabel(account) === status),
    (account) => [
      userDisplayName(account),
      account.username,
      account.phone,
      names.get(account.agentId),
      names.get(account.partnerId),
    ],
    `${role} ${status}`,
  )

  return (
    <Card>
      <div className="vyr-card-head">
        <SearchBox ariaLabel="搜索账号" placeholder="搜索昵称、登录名、电话或归属" {...search} />
        <Select
          className="w-auto"
          aria-label="筛选角色"
          value={role ?? ''}
          onChange={(event) =>
            onRoleChange(creatableRoles.find((one) => one === event.target.value))
          }
        >
          <option value="">全部角色</option>
          {creatableRoles.map((option) => (
            <option key={option} value={option}>
              {ROLE_LABELS[option]}
            </option>
          ))}
        </Select>
        <Select
          className="w-auto"
          aria-label="筛选状态"
          value={status}
          onChange={(event) => setStatus(event.target.value)}
        >
          <option value="">全部状态</option>
          {ACCOUNT_STATUS_LABELS.map((label) => (
            <option key={label}>{label}</option>
          ))}
        </Select>
        <div className="vyr-actions ml-auto">
          {tools}
          <Button kind="quiet" icon="refresh-cw" disabled={reading} onClick={reload}>
            刷新
          </Button>
        </div>
      </div>
      {source.error && !source.data && <LoadFailure text={source.error} onRetry={reload} />}
      {items.length > 0 && <DirectoryTable accounts={items} names={names} {...row} />}
      {items.length === 0 && (reading || source.data) && (
        <EmptyState
          icon="users"
          loading={reading}
          text={reading ? '正在加载账号…' : '没有符合条件的账号'}
        >
          <p>可调整筛选条件{creatableRoles.length > 0 ? '，或创建一个新账号。' : '。'}</p>
        </EmptyState>
      )}
      <PagerBar label="账号中心分页" unit="个账号" disabled={reading} {...pager} />
    </Card>
  )
}
