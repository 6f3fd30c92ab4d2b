import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { DataTable } from '../../../ui/lists/DataTable.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { ACCOUNT_COLUMNS } from '../shared/account-columns.tsx'
import { nameAndPhone, normalizeAccountList } from '../shared/account-list.ts'
import { ListDialog } from './ListDialog.tsx'

const { name, phone, status, expiry, credit, created } = ACCOUNT_COLUMNS
const COLUMNS = [name, phone, status, expiry, credit, created]

export function PartnerUsersDialog({
  partner,
  onClose,
}: {
  partner: UserRecord
  onClose: () => void
}) {
  const source = useResource(
    `users of ${partner.id}`,
    async () => normalizeAccountList(await ConsoleApi.partnerUsers(partner.id), 'user'),
    { failure: '获取合伙人用户失败' },
  )
  const users = source.data ?? []
  const { items, search, pager } = useFilteredPaging(users, nameAndPhone)

  const head = source.data && (
    <>
      <p>共 {users.length} 个用户，数据口径与合伙人用户管理列表一致。</p>
      {users.length > 0 && <SearchBox placeholder="搜索用户名或手机号" {...search} />}
    </>
  )
  return (
    <ListDialog
      title={`${partner.username} 的用户列表`}
      head={head}
      source={source}
      onClose={onClose}
    >
      {items.length > 0 ? (
        <DataTable label="合伙人用户" columns={COLUMNS} rows={items} rowKey={({ id }) => id} />
      ) : (
        <EmptyState icon="users" text={users.length > 0 ? '没有匹配的用户' : '暂无所属用户'} />
      )}
      <PagerBar label="合伙人用户分页" unit="个用户" {...pager} />
    </ListDialog>
  )
}
