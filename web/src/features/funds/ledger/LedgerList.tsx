import { useState } from 'react'
import type { LedgerEntry } from '../../../contracts/funds/ledger.ts'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import type { IconName } from '../../../ui/Icon.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import type { LedgerTexts } from './ledger-texts.ts'
import { LedgerRow } from './LedgerRow.tsx'
import type { Ledger } from './use-ledger.ts'

/** An account whose ledger its administrator reads. */
export interface LedgerDialogProps {
  target: { id: string; username: string }
  onClose: () => void
}

interface LedgerListProps {
  ledger: Ledger
  /** What the ledger counts, as its texts name it. */
  subject: '算力' | '媒体余额'
  placeholder: string
  describe: (entry: LedgerEntry) => LedgerTexts
  /** What else of an entry the search looks at, besides what every ledger has. */
  alsoSearched: (texts: LedgerTexts) => readonly string[]
  neutralIcon?: IconName
}

/** One page of a ledger. Its search looks at that page alone. */
export function LedgerList(props: LedgerListProps) {
  const { ledger, subject, placeholder, describe, alsoSearched, neutralIcon } = props
  const [search, setSearch] = useState('')
  if (ledger.error) return <LoadFailure text={ledger.error} onRetry={ledger.reload} />

  const wanted = search.trim().toLocaleLowerCase()
  const rows = (ledger.data?.items ?? []).map((entry) => ({ entry, texts: describe(entry) }))
  const matching = rows.filter(({ entry, texts }) =>
    [texts.label, entry.reason, texts.quantity, texts.balance, ...alsoSearched(texts)].some(
      (text) => text.toLocaleLowerCase().includes(wanted),
    ),
  )
  const nothing = rows.length > 0 ? `当前页没有匹配的${subject}记录` : `暂无${subject}记录`

  return (
    <>
      {ledger.pager.total > 0 && (
        <div className="vyr-subbar">
          <SearchBox
            compact
            className="w-80"
            value={search}
            onChange={setSearch}
            placeholder={placeholder}
          />
          <span className="muted num" role="status">
            {wanted && ledger.data && `当前页匹配 ${matching.length} / ${rows.length} 条`}
          </span>
        </div>
      )}
      {ledger.loading && <ListSkeleton label={`正在加载${subject}明细`} />}
      {ledger.data && matching.length === 0 && <EmptyState icon="coins" text={nothing} />}
      {matching.length > 0 && (
        <ul className="vyr-rows" aria-label={`${subject}明细记录`}>
          {matching.map(({ entry, texts }) => (
            <LedgerRow key={entry.id} entry={entry} texts={texts} neutralIcon={neutralIcon} />
          ))}
        </ul>
      )}
      <PagerBar label={`${subject}明细分页`} {...ledger.pager} />
    </>
  )
}
