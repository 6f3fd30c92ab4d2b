import type { PlatformKey } from '#bridge/platforms.ts'
import { PlatformCatalogue } from '../../../domain/platform-catalogue.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { focusOnMount } from '../../../ui/focus/focus-on-mount.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PlatformMark } from '../../../ui/layout/IdentityMark.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountStatusBadge, STATUS_LABELS } from './account-marks.tsx'
import { AuthStatusPanel } from './login/AuthStatusPanel.tsx'
import { BackToAccounts } from './BackToAccounts.tsx'
import type { AccountsPage } from './use-accounts-page.ts'
import type { PlatformAuth } from './login/use-platform-auth.ts'

export function BindScreen({
  page,
  platformKey,
}: {
  page: AccountsPage
  platformKey: PlatformKey
}) {
  const { auth, list } = page
  const platform = PlatformCatalogue.find(({ key }) => key === platformKey)
  if (!platform) return null
  const { name, icon, color } = platform
  const isReplacing = auth.operation?.replacingRowId !== undefined
  const bound = list.onPlatform(platformKey)

  return (
    <>
      <PageHeader
        topic={<BackToAccounts page={page} />}
        title={
          <span className="flex items-center gap-2">
            <PlatformMark icon={icon} color={color} />
            {isReplacing ? `换绑${name}` : `绑定${name}`}
          </span>
        }
        description={platform.desc}
      />
      <InlineMessage text={list.error || list.damage} ok={false} />
      <div className="vyr-cols">
        <Card padded className="wide:col-span-7" title="浏览器一键登录">
          <div className="grid justify-items-start gap-3">
            <p className="soft">{platform.browserLoginDesc}</p>
            {isReplacing && (
              <Note tone="warning" role="status">
                请登录要换绑的新账号。成功后替换旧绑定；取消或登录失败保留旧账号，历史发布记录和未完成任务不会转移到新账号。
              </Note>
            )}
            <p className="cap muted">
              读取到{name}
              登录凭证后，登录窗口会自动关闭，再保存本机凭证并同步账号信息。请以本页显示的成功或失败结果为准。
            </p>
            <Button
              ref={focusOnMount}
              kind="primary"
              icon="log-in"
              disabled={page.locked || !list.isReady}
              onClick={() => page.signIn(platformKey)}
            >
              {loginLabel(auth)}
            </Button>
            <AuthStatusPanel auth={auth} platformKey={platformKey} />
            {auth.error && auth.native && !auth.operation && (
              <Button disabled={auth.busy} onClick={() => void auth.recover()}>
                恢复授权
              </Button>
            )}
          </div>
        </Card>
        <Card padded className="wide:col-span-5" title="登录步骤说明">
          <ol className="grid gap-3">
            {platform.steps.map(({ text, highlight }, index) => (
              <li key={text} className="flex gap-3">
                <span className="cap num grid size-[22px] shrink-0 place-items-center rounded-full bg-press">
                  {index + 1}
                </span>
                <span>
                  {text} {highlight && <Chip>{highlight}</Chip>}
                </span>
              </li>
            ))}
          </ol>
        </Card>
        {bound.length > 0 && (
          <Card className="wide:col-span-7" title="已绑定账号">
            <ul className="vyr-rows">
              {bound.map(({ id, accountName, effectiveStatus }) => (
                <li key={id}>
                  <div className="mr-auto min-w-0">
                    <b className="wrap-anywhere">{accountName}</b>
                    <p className="cap muted">浏览器登录 · {STATUS_LABELS[effectiveStatus]}</p>
                  </div>
                  <AccountStatusBadge status={effectiveStatus} />
                </li>
              ))}
            </ul>
          </Card>
        )}
      </div>
    </>
  )
}

function loginLabel({ busy, operation, isAuthorising }: PlatformAuth): string {
  if (busy) return operation ? '处理中...' : '启动浏览器...'
  if (operation?.status === 'sync_failed') return '等待同步...'
  return isAuthorising ? '等待登录中...' : '一键登录'
}
