import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { parseLedgerPage, type LedgerEntry } from '../../../contracts/funds/ledger.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { describeLedgerEntry } from '../../../features/funds/ledger/ledger-texts.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { DataTable, type Column } from '../../../ui/lists/DataTable.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { ListDialog } from './ListDialog.tsx'

const COLUMNS: Column<LedgerEntry>[] = [
  { title: '时间', render: ({ createdAt }) => <span className="num">{localTime(createdAt)}</span> },
  {
    title: '类型',
    render: (entry) => (
      <Chip className={entry.amount > 0 ? 'is-success' : 'is-danger'}>
        {describeLedgerEntry(entry).label}
      </Chip>
    ),
  },
  { title: '说明', long: true, render: ({ reason }) => reason || '-' },
  {
    title: '数量',
    end: true,
    render: (entry) => (
      <span className={entry.amount > 0 ? 'text-success' : 'text-danger'}>
        {describeLedgerEntry(entry).quantity}
      </span>
    ),
  },
  { title: '余额', end: true, render: ({ balance }) => balance },
]

interface ManagedCreditLedgerDialogProps {
  account: UserRecord
  onClose: () => void
}

/** Its search looks only at the page that is shown. */
export function ManagedCreditLedgerDialog({ account, onClose }: ManagedCreditLedgerDialogProps) {
  const ledger = useServerPaging(
    `credit of ${account.id}`,
    async (paging, signal) => {
      const asked = { ...paging, userId: account.id }
      return parseLedgerPage(await ConsoleApi.creditsTransactions(asked, signal), asked)
    },
    { failure: '获取明细失败' },
  )
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLocaleLowerCase()
  const entries = ledger.data?.items ?? []
  const matching = entries.filter((entry) => {
    const { label, quantity } = describeLedgerEntry(entry)
    const texts = [label, entry.reason, quantity, String(entry.balance)]
    return texts.some((text) => text.toLocaleLowerCase().includes(wanted))
  })

  const head = entries.length > 0 && (
    <>
      <SearchBox placeholder="在当前页筛选类型、说明或金额" value={search} onChange={setSearch} />
      <span role="status">{wanted && `当前页匹配 ${matching.length} / ${entries.length} 条`}</span>
    </>
  )
  return (
    <ListDialog
      title={`算力明细 - ${account.username}`}
      head={head}
      source={ledger}
      onClose={onClose}
    >
      {matching.length > 0 ? (
        <DataTable label="算力明细" columns={COLUMNS} rows={matching} rowKey={({ id }) => id} />
      ) : (
        <EmptyState
          icon="coins"
          text={entries.length > 0 ? '当前页没有匹配的算力明细' : '暂无算力明细记录'}
        />
      )}
      <PagerBar label="算力明细分页" {...ledger.pager} />
    </ListDialog>
  )
}
