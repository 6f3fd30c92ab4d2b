import { PlatformCatalogue } from '../../../domain/platform-catalogue.ts'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { PlatformName } from './account-marks.tsx'
import { BackToAccounts } from './BackToAccounts.tsx'
import type { AccountsPage } from './use-accounts-page.ts'

export function PlatformChoiceScreen({ page }: { page: AccountsPage }) {
  const { list } = page
  const actionText = (key: string) => {
    if (list.loading) return '读取中…'
    return list.isFull(key) ? '管理账号' : '添加'
  }
  return (
    <>
      <PageHeader
        topic={<BackToAccounts page={page} />}
        title="添加账号"
        description={`本机每个平台最多 ${list.limit} 个账号，达到上限的平台可点开管理`}
      />
      <InlineMessage text={list.error || list.damage} ok={false} />
      <div className="grid grid-cols-[repeat(auto-fill,minmax(248px,1fr))] gap-3">
        {PlatformCatalogue.map(({ key, desc }) => (
          <button
            key={key}
            type="button"
            className="vyr-card flex flex-col items-stretch gap-2 p-4 text-left enabled:hover:border-accent-line enabled:hover:bg-hover disabled:opacity-60"
            data-platform-choice={key}
            disabled={!list.isReady}
            onClick={() => page.choosePlatform(key)}
          >
            <b>
              <PlatformName platformKey={key} />
            </b>
            <span className="soft dense flex-1">{desc}</span>
            <span className="flex items-center justify-between">
              <Chip>浏览器登录</Chip>
              <span className="dense text-accent">{actionText(key)}</span>
            </span>
          </button>
        ))}
      </div>
    </>
  )
}
