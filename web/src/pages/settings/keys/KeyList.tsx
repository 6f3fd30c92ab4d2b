import { useState } from 'react'
import type { DeveloperKeyRecord, KeyKind } from '../../../contracts/settings/developer-keys.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { STATUS_WORDS } from './key-operation.ts'
import { isExpired, KEY_FILTERS, keyLine, passesFilter, type KeyTexts } from './key-texts.ts'
import type { DeveloperKeys } from './use-developer-keys.ts'

interface KeyListProps {
  kind: KeyKind
  texts: KeyTexts
  handle: DeveloperKeys
  onDelete: (key: DeveloperKeyRecord) => void
}

export function KeyList({ kind, texts, handle, onDelete }: KeyListProps) {
  const { keys, loading, listError } = handle.view
  const [filter, setFilter] = useState('all')
  const { items, search, pager } = useFilteredPaging(
    keys?.filter((key) => passesFilter(key, filter)) ?? [],
    ({ name, keyPrefix }) => [name, keyPrefix],
    filter,
  )
  const clearFilters = () => {
    search.onChange('')
    setFilter('all')
  }

  if (listError) return <LoadFailure text={listError} onRetry={handle.load} />
  if (!keys) {
    if (!loading) return null
    return <EmptyState loading text="正在读取 API Key…" />
  }
  if (keys.length === 0) return <EmptyState icon="key-round" text={texts.empty} />
  return (
    <div aria-busy={loading}>
      <div className="vyr-subbar">
        {kind === 'article' && (
          <h3 className="mr-auto">
            已有 API Key{' '}
            <span className="muted cap num">{loading ? '—' : `${keys.length} 个`}</span>
          </h3>
        )}
        <SearchBox
          {...search}
          compact
          placeholder="搜索 Key 名称或前缀"
          ariaLabel={`搜索${texts.subject}`}
        />
        <Select
          small
          aria-label={`${texts.subject} 状态筛选`}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        >
          <Options of={KEY_FILTERS} />
        </Select>
        {kind === 'monitor' && (search.value !== '' || filter !== 'all') && (
          <Button small kind="quiet" onClick={clearFilters}>
            清空筛选
          </Button>
        )}
      </div>
      {items.length === 0 && <EmptyState icon="search" text={texts.unmatched} />}
      <ul className="vyr-rows">
        {items.map((key) => (
          <li key={key.id}>
            <KeySummary record={key} />
            <Button
              small
              soft
              kind={key.status === 'active' ? 'danger' : 'primary'}
              disabled={handle.busy}
              onClick={() => handle.write((manager) => manager.update(key))}
            >
              {key.status === 'active' ? '停用' : '启用'}
            </Button>
            <Button
              small
              soft
              kind="danger"
              title="删除 API Key"
              disabled={handle.busy}
              onClick={() => onDelete(key)}
            >
              删除
            </Button>
          </li>
        ))}
      </ul>
      <PagerBar {...pager} compact label={`${texts.subject} 分页`} unit="个 Key" />
    </div>
  )
}

function KeySummary({ record }: { record: DeveloperKeyRecord }) {
  const { kind, name, status } = record
  return (
    <div className="min-w-0 flex-1">
      <div className="flex flex-wrap items-center gap-x-2">
        <b className="wrap-anywhere">{name}</b>
        {kind === 'monitor' && (
          <Chip tone={status === 'active' ? 'success' : 'neutral'}>{STATUS_WORDS[status]}</Chip>
        )}
        {kind === 'monitor' && isExpired(record) && <Chip tone="danger">已过期</Chip>}
      </div>
      <p className="muted cap num">{keyLine(record)}</p>
    </div>
  )
}
