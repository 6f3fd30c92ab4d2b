import { useState, type ReactNode } from 'react'
import type { Competitor } from '../../../contracts/monitoring/answer-sources.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar, useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { Fold } from '../shared/Fold.tsx'
import { searchText, sightingTexts } from './citation-filter.ts'
import { Sightings } from './Sightings.tsx'

interface CompetitorListProps {
  pool?: readonly Competitor[]
  firstSearch: string
  locked: boolean
  onBlacklist: (name: string) => void
  /** Stands in place of the rows while there is no pool. */
  children: ReactNode
}

export function CompetitorList({
  pool,
  firstSearch,
  locked,
  onBlacklist,
  children,
}: CompetitorListProps) {
  const [typed, setTyped] = useState(firstSearch)
  const [applied, setApplied] = useState(firstSearch)
  const term = searchText(applied.trim())
  const shown = (pool ?? []).filter(
    ({ name, records }) =>
      searchText(name).includes(term) ||
      records.some((record) => searchText(...sightingTexts(record)).includes(term)),
  )
  const paging = useLocalPaging(shown, applied)

  const type = (text: string) => {
    setTyped(text)
    if (text === '') setApplied('')
  }
  const search = () => {
    setApplied(typed)
    paging.setPage(1)
  }

  return (
    <Card>
      <div className="vyr-card-head" role="search">
        <SearchBox
          className="w-80"
          ariaLabel="搜索竞品"
          placeholder="搜索竞品品牌、监控名称、提问词或引擎"
          value={typed}
          onChange={type}
        />
        <Button onClick={search}>搜索</Button>
        <span className="dense muted num ml-auto" role="status">
          检索结果：{shown.length} 条（共 {pool?.length ?? 0} 条）
        </span>
      </div>
      {children}
      {pool && shown.length === 0 && (
        <EmptyState icon="users" text={term ? '暂无匹配的竞品' : '暂无竞品数据'} />
      )}
      <ul className="vyr-rows is-tall">
        {paging.items.map(({ name, mentionCount, questionCount, records }) => (
          <li key={name} className="grid grid-cols-1 gap-0 wrap-anywhere">
            <div className="vyr-actions gap-x-4">
              <b className="min-w-0">{name}</b>
              <span className="dense soft num mr-auto">
                提及 <b>{mentionCount}</b> 次 · 来源 <b>{questionCount}</b> 个提问词
              </span>
              <Button
                small
                kind="quiet"
                icon="shield-ban"
                disabled={locked}
                onClick={() => onBlacklist(name)}
              >
                移入黑名单
              </Button>
            </div>
            <Fold summary="查看来源记录">
              <Sightings records={records} />
            </Fold>
          </li>
        ))}
      </ul>
      <PagerBar {...paging.pager} label="竞品列表分页" disabled={locked} />
    </Card>
  )
}
