import { useState } from 'react'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { parseUserQuota } from '../../../domain/user-quota.ts'
import { Switch } from '../../../ui/controls/Switch.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { ACCOUNT_COLUMNS } from '../shared/account-columns.tsx'
import { RowButton } from '../shared/RowButton.tsx'
import {
  hasMedia,
  stripActions,
  takesCredit,
  type AccountView,
  type RowAction,
} from './account-views.ts'
import './managed-accounts.css'

interface ManagedAccountTableProps {
  operator: UserRecord
  view: AccountView
  accounts: readonly UserRecord[]
  locked: boolean
  onAction: (action: RowAction, account: UserRecord) => unknown
}

export function ManagedAccountTable(props: ManagedAccountTableProps) {
  const { operator, view, accounts, locked, onAction } = props
  const [expandedId, setExpandedId] = useState<string>()

  const buttons = (account: UserRecord) => {
    const expanded = account.id === expandedId
    return (
      <div className="vyr-row-actions">
        <RowButton disabled={locked} onClick={() => onAction('edit', account)}>
          编辑
        </RowButton>
        {takesCredit(view, account) && (
          <RowButton disabled={locked} onClick={() => onAction('recharge', account)}>
            充值
          </RowButton>
        )}
        <RowButton
          aria-label={`${expanded ? '收起操作' : '更多操作'}：${account.username}`}
          aria-expanded={expanded}
          onClick={() => setExpandedId(expanded ? undefined : account.id)}
        >
          {expanded ? '收起' : '更多'}
        </RowButton>
      </div>
    )
  }

  const strip = (account: UserRecord) => (
    <fieldset className="vyr-account-strip" disabled={locked}>
      <span className="muted mr-2 max-w-80 truncate">{account.username} · 账号操作</span>
      {stripActions(operator, view, account).map(({ action, label, danger }) => (
        <RowButton key={action} danger={danger} onClick={() => onAction(action, account)}>
          {label}
        </RowButton>
      ))}
    </fieldset>
  )

  const { name, phone, status, credit, media, created } = ACCOUNT_COLUMNS
  const columns = [
    name,
    phone,
    status,
    ...columnsOfView(props),
    credit,
    ...(hasMedia(operator) ? [media] : []),
    created,
    { title: '操作', end: true, render: buttons },
  ]
  return (
    <div className="vyr-managed-accounts border-b border-line">
      <DataTable
        label="账号列表"
        columns={columns}
        rows={accounts}
        rowKey={({ id }) => id}
        rowProps={({ id }) => ({
          'data-account-id': id,
          'data-expanded': id === expandedId || undefined,
        })}
        below={(account) => account.id === expandedId && strip(account)}
      />
    </div>
  )
}

function columnsOfView({ view, locked, onAction }: ManagedAccountTableProps): Column<UserRecord>[] {
  const toggle = (action: RowAction, account: UserRecord, checked: boolean, text: string) => (
    <Switch checked={checked} disabled={locked} onChange={() => onAction(action, account)}>
      {text}
    </Switch>
  )
  const website = (account: UserRecord) => {
    const on = account.allowWebsite === true
    return toggle('website', account, on, on ? '已开通' : '未开通')
  }
  const review = (account: UserRecord) => {
    const on = account.manualPublishConfirm === true
    return toggle('review', account, on, on ? '已开启' : '已关闭')
  }
  const users = (account: UserRecord) => (
    <div>
      <button
        type="button"
        className="num min-w-6 text-left font-semibold text-accent hover:underline"
        title={`${account.username} 的用户列表`}
        onClick={() => onAction('users', account)}
      >
        {account.userCount ?? 0}
      </button>
      <small>上限：{parseUserQuota(account.maxUsers) || '不限制'}</small>
    </div>
  )

  switch (view) {
    case 'web':
      return [
        { title: '身份属性', render: webUserModel },
        ACCOUNT_COLUMNS.expiry,
        { title: '官网', render: website },
      ]
    case 'client':
      return [
        { title: '官网', render: () => '-' },
        { title: '人工审核发布', render: review },
      ]
    case 'partner':
      return [
        {
          title: '身份属性',
          render: ({ independentModel }) =>
            independentModel ? <Chip>独立模型</Chip> : '继承代理商',
        },
        { title: '所属用户数 / 上限', head: '所属用户数/上限', render: users },
        ACCOUNT_COLUMNS.expiry,
      ]
  }
}

function webUserModel({ independentModel }: UserRecord) {
  return independentModel ? (
    <Chip tone="warning" data-independent-model="true">
      独立模型（API）
    </Chip>
  ) : (
    <span data-independent-model="false">渠道模型</span>
  )
}
