import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { accountExpiry } from '../../../features/account/account-expiry.ts'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { ACCOUNT_COLUMNS } from '../shared/account-columns.tsx'
import { isActive } from '../shared/account-list.ts'
import { RowButton } from '../shared/RowButton.tsx'
import type { OpenAgentDialog } from './AgentRowDialog.tsx'

interface AgentTableProps {
  agents: readonly UserRecord[]
  mediaOn: boolean
  locked: boolean
  onOpen: (dialog: OpenAgentDialog) => void
  onImpersonate: (agent: UserRecord) => unknown
  onToggleStatus: (agent: UserRecord) => unknown
}

export function AgentTable(props: AgentTableProps) {
  const { agents, mediaOn, locked, onOpen, onImpersonate, onToggleStatus } = props
  const { name, credit, media, expiry, status, created } = ACCOUNT_COLUMNS

  const actions = (agent: UserRecord) => (
    <fieldset
      className="vyr-row-actions ml-auto max-wide:w-60 max-wide:flex-wrap max-[700px]:flex-1"
      disabled={locked}
    >
      <RowButton onClick={() => onOpen({ kind: 'edit', agent })}>编辑</RowButton>
      <RowButton onClick={() => onOpen({ kind: 'password', agent })}>重置密码</RowButton>
      {mediaOn && <RowButton onClick={() => onOpen({ kind: 'media', agent })}>媒体划拨</RowButton>}
      {isActive(agent) && !accountExpiry(agent).expired && (
        <RowButton onClick={() => onImpersonate(agent)}>免密登录</RowButton>
      )}
      <RowButton danger={isActive(agent)} onClick={() => onToggleStatus(agent)}>
        {isActive(agent) ? '禁用' : '启用'}
      </RowButton>
      <RowButton danger onClick={() => onOpen({ kind: 'delete', agent })}>
        删除
      </RowButton>
    </fieldset>
  )

  const columns: Column<UserRecord>[] = [
    { ...name, title: '代理商账号' },
    { title: '已开用户数', end: true, render: ({ userCount = 0 }) => userCount },
    {
      title: '可开通合伙人',
      render: ({ allowPartner = true }) => (
        <Chip tone={allowPartner ? 'success' : 'danger'} look={allowPartner ? 'bare' : undefined}>
          {allowPartner ? '是' : '否'}
        </Chip>
      ),
    },
    credit,
    ...(mediaOn ? [media] : []),
    expiry,
    status,
    created,
    { title: '操作', end: true, render: actions },
  ]
  return <DataTable label="代理商列表" columns={columns} rows={agents} rowKey={({ id }) => id} />
}
