import { useState } from 'react'
import { useNavigate } from 'react-router'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { AccountMigrationDialog } from '../dialogs/AccountMigrationDialog.tsx'
import { useRest } from '../dialogs/use-rest.ts'
import { isActive } from '../shared/account-list.ts'
import { updateAccount } from '../shared/account-writes.ts'
import { CreateButton } from '../shared/CreateButton.tsx'
import { impersonate } from '../shared/impersonation.ts'
import { StickyMessage } from '../shared/StickyMessage.tsx'
import { useAccountCreation } from '../shared/use-account-creation.ts'
import { CreateAgentDialog } from './AgentForms.tsx'
import { AgentRowDialog, type OpenAgentDialog } from './AgentRowDialog.tsx'
import { AgentTable } from './AgentTable.tsx'
import { AGENTS } from './agents.ts'

export function AgentManagementPage() {
  const mediaOn = getSessionUser()?.officialMediaEnabled !== false
  const list = useResource('agents', AGENTS.load, { failure: '代理商列表加载失败' })
  const agents = list.error ? undefined : list.data
  const [status, setStatus] = useState('all')
  const { items, search, pager, wanted } = useFilteredPaging(
    (agents ?? []).filter((agent) => status === 'all' || agent.status === status),
    ({ username }) => [username],
    status,
  )
  const [open, setOpen] = useState<OpenAgentDialog | 'create' | 'migrate'>()
  const [success, setSuccess] = useState('')
  const rest = useRest()
  const touches = [list, rest]
  const action = useAction(touches)
  const locked = action.busy || action.locked
  const onCreate = useAccountCreation({ ...AGENTS, accounts: list.data, reload: list.reload })
  const { confirm, dialog } = useConfirm()
  const navigate = useNavigate()

  const toggleStatus = (agent: UserRecord) =>
    action.run('操作失败', async (step) => {
      const verb = isActive(agent) ? '禁用' : '启用'
      const question = {
        title: `${verb}代理商`,
        message: `确定${verb}代理商「${agent.username}」？`,
        confirmLabel: `确认${verb}`,
        danger: isActive(agent),
      }
      if (!(await step(() => confirm(question)))) return
      const change = { status: isActive(agent) ? 'disabled' : 'active' }
      await updateAccount(step, AGENTS, agent.id, change)
      list.reload()
    })

  const impersonateAgent = (agent: UserRecord) =>
    action.run('免密登录失败', async (step) => {
      const message = `确定以「${agent.username}」身份登录？`
      const question = { title: '免密登录代理商账号', message, confirmLabel: '确认登录' }
      if (!(await step(() => confirm(question)))) return
      await impersonate(step, 'agent', agent.id)
      void navigate('/user-management', { replace: true })
    })

  const onClose = () => setOpen(undefined)
  const onDone = () => {
    onClose()
    action.dismiss()
    rest.reload()
    if (typeof open === 'object' && open.kind === 'password') setSuccess('密码重置成功')
    else list.reload()
  }
  const ends = { touches, onClose, onDone }

  return (
    <>
      <PageHeader
        title="代理商管理"
        description="管理代理商账号和账号有效期"
        actions={
          <>
            <Button
              icon="arrow-left-right"
              disabled={locked || !agents}
              onClick={() => setOpen('migrate')}
            >
              账号迁移
            </Button>
            <CreateButton list={list} locked={locked} onClick={() => setOpen('create')}>
              创建代理商
            </CreateButton>
          </>
        }
      />
      {action.error ? <StickyMessage {...action.message} /> : <InlineMessage text={success} ok />}
      <Card className="vyr-figures">
        <Stat label="代理商总数" value={agents?.length} />
        <Stat label="启用中" value={agents?.filter(isActive).length} />
        <Stat
          label="已开用户数"
          value={agents?.reduce((sum, { userCount = 0 }) => sum + userCount, 0)}
        />
      </Card>
      <Card>
        <div className="vyr-card-head">
          <SearchBox placeholder="搜索代理商账号" {...search} />
          <Select
            className="w-auto"
            aria-label="代理商状态"
            value={status}
            onChange={(event) => setStatus(event.target.value)}
          >
            <option value="all">全部状态</option>
            <option value="active">启用</option>
            <option value="disabled">禁用</option>
          </Select>
        </div>
        {list.loading && <ListSkeleton />}
        {list.error && <LoadFailure text={list.error} onRetry={list.reload} />}
        {agents && items.length === 0 && (
          <EmptyState
            icon="users"
            text={wanted || status !== 'all' ? '没有匹配的代理商' : '暂无代理商数据'}
          />
        )}
        {items.length > 0 && (
          <AgentTable
            agents={items}
            mediaOn={mediaOn}
            locked={locked}
            onOpen={setOpen}
            onImpersonate={impersonateAgent}
            onToggleStatus={toggleStatus}
          />
        )}
        <PagerBar label="代理商列表分页" unit="个代理商" {...pager} />
      </Card>
      {open === 'create' && <CreateAgentDialog mediaOn={mediaOn} onCreate={onCreate} {...ends} />}
      {open === 'migrate' && (
        <AccountMigrationDialog agents={list.data ?? []} list={list} onClose={onClose} />
      )}
      {typeof open === 'object' && (
        <AgentRowDialog
          {...open}
          {...ends}
          agent={list.data?.find(({ id }) => id === open.agent.id) ?? open.agent}
          mediaOn={mediaOn}
        />
      )}
      {dialog}
    </>
  )
}
