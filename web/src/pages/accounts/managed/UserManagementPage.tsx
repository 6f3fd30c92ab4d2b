import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { asCount, asText, lenientList } from '../../../contracts/lenient.ts'
import { accountExpiry } from '../../../features/account/account-expiry.ts'
import { DesktopDownloadLinks } from '../../../features/updates/DesktopDownloadLinks.tsx'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { isActive } from '../shared/account-list.ts'
import { CreateButton } from '../shared/CreateButton.tsx'
import { hasStrayModelMark } from '../shared/model-marks.ts'
import { StickyMessage } from '../shared/StickyMessage.tsx'
import { ACCOUNT_VIEWS, loadAccountLists, type AccountView } from './account-views.ts'
import { CreateAccountDialog } from './CreateAccountDialog.tsx'
import { ManagedAccountList } from './ManagedAccountList.tsx'
import { ManagedRowDialog } from './ManagedRowDialog.tsx'
import { useManagedActions } from './use-managed-actions.ts'

export function UserManagementPage() {
  return <ManagedAccounts home="web" />
}

export function PartnerManagementPage() {
  return <ManagedAccounts home="partner" />
}

const readExpiryChoices = lenientList({ label: asText, days: asCount })

const AGENT_VIEWS = [
  ['web', '网页端用户'],
  ['client', '客户端账号'],
] as const

function ManagedAccounts({ home }: { home: 'web' | 'partner' }) {
  // Read at every render, because dialogs show the operator's balances.
  const operator = getSessionUser()
  const [view, setView] = useState<AccountView>(home)
  const lists = useResource(
    'managed accounts',
    () => loadAccountLists(operator?.role === 'agent'),
    {
      failure: '账号列表加载失败',
    },
  )
  const expiryChoices = useResource('expiry choices', (signal) =>
    ConsoleApi.expiryOptions(signal).then(readExpiryChoices),
  )
  const actions = useManagedActions(view, lists)
  if (!operator) return null

  const { open, ends, locked, message } = actions
  const isPartnerPage = home === 'partner'
  const hasViews = operator.role === 'agent' && !isPartnerPage
  const all = lists.error ? undefined : lists.data
  const accounts = all?.[view]
  const markCount = hasViews ? (accounts?.filter(hasStrayModelMark).length ?? 0) : 0

  const create = () => {
    setView(home)
    actions.openCreation()
  }

  const head = hasViews ? (
    <div className="vyr-actions">
      {AGENT_VIEWS.map(([key, label]) => (
        <Filter key={key} pressed={key === view} onClick={() => setView(key)}>
          {label} {all?.[key].length}
        </Filter>
      ))}
    </div>
  ) : (
    <h2>{isPartnerPage ? '合伙人列表' : '网页用户列表'}</h2>
  )
  const clearMarks = markCount > 0 && (
    <Button
      kind="quiet"
      data-clear-independent-model-marks
      busy={actions.clearing}
      disabled={locked}
      onClick={() => void actions.clearMarks(markCount)}
    >
      {actions.clearing ? '清除中…' : `清除独立模型误标 (${markCount})`}
    </Button>
  )

  return (
    <div className="contents" data-user-management data-account-tab={view}>
      <PageHeader
        title={isPartnerPage ? '合伙人账号' : '用户管理'}
        description={describePage(operator, isPartnerPage)}
        actions={
          <CreateButton list={lists} locked={locked} onClick={create}>
            {isPartnerPage ? '创建合伙人' : '创建网页用户'}
          </CreateButton>
        }
      />
      {message.ok ? <InlineMessage {...message} /> : <StickyMessage {...message} />}
      <Counters view={view} accounts={accounts} />
      <ManagedAccountList
        operator={operator}
        view={view}
        accounts={accounts}
        source={lists}
        head={head}
        tools={clearMarks}
        locked={locked}
        onAction={actions.actOn}
      />
      {hasViews && <ClientDownloads />}
      {open === 'create' && (
        <CreateAccountDialog
          operator={operator}
          isPartner={isPartnerPage}
          onCreate={actions.onCreate}
          {...ends}
        />
      )}
      {typeof open === 'object' && (
        <ManagedRowDialog
          {...open}
          {...ends}
          account={lists.data?.[open.view].find(({ id }) => id === open.account.id) ?? open.account}
          operator={operator}
          expiryChoices={expiryChoices.data ?? []}
        />
      )}
      {actions.question}
    </div>
  )
}

function describePage(operator: UserRecord, isPartnerPage: boolean): string {
  if (isPartnerPage) return '管理代理商下的合伙人账号、有效期、独立模型和算力'
  return operator.role === 'partner'
    ? '管理合伙人所属网页用户账号'
    : '管理直属网页用户（开户即自动开通默认客户端），并维护已有客户端账号'
}

function Counters({ view, accounts }: { view: AccountView; accounts?: readonly UserRecord[] }) {
  const count = (test: (account: UserRecord) => unknown) => accounts?.filter(test).length
  return (
    <Card className="vyr-figures grid-cols-2 sm:grid-cols-4">
      <Stat label={ACCOUNT_VIEWS[view].total} value={accounts?.length} />
      <Stat label="启用中" value={count(isActive)} />
      <Stat label="已禁用" value={count(({ status }) => status === 'disabled')} />
      {view === 'client' ? (
        <Stat label="人工审核发布" value={count((account) => account.manualPublishConfirm)} />
      ) : (
        <Stat label="已过期" value={count((account) => accountExpiry(account).expired)} />
      )}
    </Card>
  )
}

function ClientDownloads() {
  return (
    <Card
      aria-label="客户端下载"
      aria-labelledby={undefined}
      title="客户端入口"
      description="创建网页用户时会自动开通默认桌面客户端，下载安装到客户电脑后直接用同一套网页账密登录即可，无需单独创建客户端账号。"
      padded
    >
      <DesktopDownloadLinks />
    </Card>
  )
}
