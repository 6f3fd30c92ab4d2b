import { useState, type ComponentProps, type ReactNode } from 'react'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { nameAndPhone } from '../shared/account-list.ts'
import { ACCOUNT_VIEWS } from './account-views.ts'
import { ManagedAccountTable } from './ManagedAccountTable.tsx'

interface ManagedAccountListProps extends Omit<
  ComponentProps<typeof ManagedAccountTable>,
  'accounts'
> {
  /** Nothing while the source is being read, or has failed. */
  accounts?: readonly UserRecord[]
  source: Omit<Resource<unknown>, 'replace'>
  /** The list's title, or the buttons that change the view. */
  head: ReactNode
  tools: ReactNode
}

export function ManagedAccountList({
  accounts,
  source,
  head,
  tools,
  ...table
}: ManagedAccountListProps) {
  const { view } = table
  const { items, search, pager, wanted } = useFilteredPaging(accounts ?? [], nameAndPhone, view)
  // The card stays when the view changes, so that the button which changed it keeps the focus.
  const [shownView, setShownView] = useState(view)
  if (view !== shownView) {
    setShownView(view)
    search.onChange('')
  }

  return (
    <Card aria-label="账号列表" className="@container">
      <div className="vyr-card-head">
        {head}
        <div className="vyr-actions ml-auto">
          {tools}
          <SearchBox placeholder="搜索账号或手机号" {...search} />
        </div>
      </div>
      {source.loading && <ListSkeleton />}
      {source.error && <LoadFailure text={source.error} onRetry={source.reload} />}
      {accounts && items.length === 0 && (
        <EmptyState icon="users" text={wanted ? '没有找到匹配的账号' : ACCOUNT_VIEWS[view].empty}>
          {wanted && <Button onClick={() => search.onChange('')}>清空搜索</Button>}
        </EmptyState>
      )}
      {items.length > 0 && <ManagedAccountTable key={view} {...table} accounts={items} />}
      <PagerBar label="用户列表分页" unit="个账号" {...pager} />
      {accounts && (
        <div className="cap muted flex justify-between border-t border-line px-5 py-2">
          <span>
            {wanted
              ? `找到 ${pager.total} 个匹配账号，共 ${accounts.length} 个`
              : `共 ${accounts.length} 个账号`}
          </span>
          <span className="hidden min-[701px]:@max-[1080px]:inline">左右滑动查看完整表格</span>
        </div>
      )}
    </Card>
  )
}
