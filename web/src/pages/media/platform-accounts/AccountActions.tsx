import { useState } from 'react'
import type { PlatformAccountRecord } from '../../../contracts/media/platform-account.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { accountNamePlaceholderHint } from './login/account-names.ts'
import type { AccountsPage } from './use-accounts-page.ts'
import type { ListedAccount } from './use-listed-accounts.ts'

export interface AccountRowProps {
  page: AccountsPage
  account: ListedAccount
}

export function AccountActions({ page, account }: AccountRowProps) {
  const { auth, locked } = page
  const isActive = account.effectiveStatus === 'active'
  const openHint = auth.can('openPublisher')
    ? '使用此账号的本机登录状态打开发布页'
    : '请使用最新版桌面客户端'
  const refreshHint = accountNamePlaceholderHint(account, auth.native) || '刷新登录状态'

  return (
    <div className="vyr-row-actions @max-[1105px]:ml-auto @max-[1105px]:w-72 @max-[1105px]:flex-wrap">
      {account.platformKey === 'bilibili' && <QuizButton page={page} account={account} />}
      <Button
        small
        kind="quiet"
        data-publish-page
        title={isActive ? openHint : '请先重新绑定或刷新账号'}
        disabled={locked || !isActive || !auth.can('openPublisher')}
        onClick={() => void page.openPublisher(account)}
      >
        {auth.isOpening('openPublisher', account.id) ? '正在打开…' : '打开发布页'}
      </Button>
      <Button
        small
        kind={isActive ? 'quiet' : 'primary'}
        soft={!isActive}
        title={isActive ? refreshHint : '重新绑定或刷新账号'}
        disabled={locked}
        onClick={() => page.refresh(account)}
      >
        {isActive ? '刷新' : '重新绑定'}
      </Button>
      {/* An expired Bilibili account has more buttons than fit into a line: then both go together. */}
      <span className="flex gap-0.5">
        <Button
          small
          kind="quiet"
          data-replace-account
          title={
            auth.can('replace') ? '登录新账号，成功后替换旧绑定' : '请使用最新版桌面客户端换绑'
          }
          disabled={locked || !auth.can('replace')}
          onClick={() => void auth.replace(account.id)}
        >
          换绑
        </Button>
        <UnbindButton page={page} account={account} />
      </span>
    </div>
  )
}

export function UnbindButton({
  page,
  account,
}: {
  page: AccountsPage
  account: PlatformAccountRecord
}) {
  return (
    <Button
      small
      kind="quiet"
      className="enabled:text-danger"
      title="解绑"
      disabled={page.locked}
      onClick={() => void page.unbind(account)}
    >
      解绑
    </Button>
  )
}

/** Bilibili takes columns only from members who have passed its quiz. */
function QuizButton({ page, account }: AccountRowProps) {
  const { auth, locked } = page
  const [asking, setAsking] = useState(false)
  const canOpen = auth.can('openQualification')
  const close = () => setAsking(false)
  return (
    <>
      <Button
        small
        kind="quiet"
        data-platform-qualification
        title={canOpen ? '了解转正要求并使用此绑定账号前往官方答题' : '请更新桌面客户端后使用'}
        disabled={locked || !canOpen || account.effectiveStatus !== 'active'}
        onClick={() => setAsking(true)}
      >
        {auth.isOpening('openQualification', account.id) ? '正在打开…' : '转正答题'}
      </Button>
      {asking && (
        <ModalDialog title="前往 B站转正答题" onClose={close}>
          <p className="mb-2 wrap-anywhere">
            使用绑定账号：<b>{account.accountName}</b>
          </p>
          <div className="soft grid gap-2">
            <p>
              B站提示“转正答题后才能发布专栏”时，需要账号本人先完成官方答题。已完成转正的账号无需重复答题。
            </p>
            <p>
              将在 VYR
              内打开官方页面，沿用此账号在本机保存的登录状态。若平台提示登录已过期，请先返回账号列表刷新授权。
            </p>
            <p>
              完成后点击窗口顶部“返回专栏发布页”，以
              B站页面显示的投稿权限为准。打开答题页不会自动发布文章。
            </p>
          </div>
          <div className="vyr-feedback-actions">
            <Button onClick={close}>暂不前往</Button>
            <Button
              kind="primary"
              data-autofocus
              data-open-qualification
              disabled={locked}
              onClick={() => {
                close()
                void page.openQuiz(account)
              }}
            >
              前往官方答题
            </Button>
          </div>
        </ModalDialog>
      )}
    </>
  )
}
