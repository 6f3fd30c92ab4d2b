import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { PlatformName } from './account-marks.tsx'
import { AccountTable } from './AccountTable.tsx'
import { DamagedLogins } from './DamagedLogins.tsx'
import { failureText } from './login/failure-text.ts'
import type { AccountsPage } from './use-accounts-page.ts'

export function AccountListScreen({ page }: { page: AccountsPage }) {
  const { auth, list } = page
  const { accounts } = list
  const isOwnError = !auth.isAuthorising && auth.error !== auth.operation?.message
  const hasFigures = list.isReady || accounts.length > 0
  const count = (status: string) => accounts.filter((account) => account.status === status).length
  const addButton = (kind: 'primary' | 'secondary') => (
    <Button kind={kind} icon="plus" disabled={page.locked || !list.isReady} onClick={page.add}>
      添加账号
    </Button>
  )

  return (
    <>
      <PageHeader
        title="平台账号"
        description="仅显示本机媒体账号，各电脑分别计算绑定数量；更换或重装电脑后可重新绑定，旧电脑不占用名额。各平台在完整客户端更新后，点「刷新」可自动拉取平台昵称，并标记实名与发布资格状态"
        actions={addButton('primary')}
      />
      <InlineMessage {...page.message} />
      {!auth.can('openPublisher') && (
        <Note>
          {auth.native
            ? '更新桌面客户端后，可在此直接打开已绑定账号的发布页。'
            : '在桌面客户端中，可使用已绑定账号的登录状态打开发布页。'}
        </Note>
      )}
      <InlineMessage text={failureText(auth.operation)} ok={false} />
      {isOwnError && <InlineMessage text={auth.error} ok={false} />}
      <Card className="vyr-figures" aria-label="概览">
        <Stat label="账号总数" value={hasFigures ? accounts.length : undefined} />
        <Stat label="已绑定" value={hasFigures ? count('active') : undefined} />
        <Stat label="已过期" value={hasFigures ? count('expired') : undefined} />
      </Card>
      <PendingAccounts page={page} />
      {list.damage && !list.error ? (
        <DamagedLogins page={page} />
      ) : (
        <Card>
          {list.error && <LoadFailure text={list.error} onRetry={list.reload} />}
          {!list.error && accounts.length > 0 && <AccountTable page={page} />}
          {!list.error && list.isFirstLoad && <ListSkeleton label="正在读取平台账号" />}
          {!list.error && !list.isFirstLoad && accounts.length === 0 && (
            <EmptyState
              icon="key-round"
              loading={list.loading}
              text={
                list.loading ? '正在读取本机账号…' : '本机暂无绑定账号，点击上方「添加账号」开始'
              }
            >
              {addButton('secondary')}
            </EmptyState>
          )}
        </Card>
      )}
    </>
  )
}

/** Logins that this computer has saved, and the service doesn't know of yet. */
function PendingAccounts({ page: { auth, list } }: { page: AccountsPage }) {
  const pending = list.credentials.filter(({ pendingSync }) => pendingSync)
  if (pending.length === 0) return null
  return (
    <Card className="is-attention" title="待同步账号">
      <ul className="vyr-rows">
        {pending.map(({ accountId, accountName, platformKey }) => (
          <li key={accountId}>
            <PlatformName platformKey={platformKey} />
            <span className="soft mr-auto wrap-anywhere">{accountName} · 本机凭证已保存</span>
            <Button small disabled={auth.busy} onClick={() => void auth.restore(accountId)}>
              同步账号
            </Button>
          </li>
        ))}
      </ul>
    </Card>
  )
}
