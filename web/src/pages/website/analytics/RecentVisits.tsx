import { useState } from 'react'
import type { WebsiteAnalytics } from '../../../contracts/website/analytics.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { VISITOR_KINDS, visitorColor, visitorKindLabel, visitPageLabel } from './visit-labels.ts'

export function RecentVisits({ visits }: { visits: WebsiteAnalytics['recent'] }) {
  const [kind, setKind] = useState('all')
  const { items, search, pager } = useFilteredPaging(
    visits
      .map((visit, position) => ({ ...visit, position }))
      .filter((visit) => kind === 'all' || visit.visitor_type === kind),
    (visit) => [
      visitPageLabel(visit.page_type),
      visitorKindLabel(visit.visitor_type),
      visit.ai_engine,
      visit.source_host,
      visit.path,
    ],
    kind,
  )

  const filters = (
    <>
      <SearchBox
        compact
        placeholder="搜索页面、引擎或路径"
        ariaLabel="搜索最近访问记录"
        {...search}
      />
      <Select
        small
        aria-label="访客类型筛选"
        value={kind}
        onChange={({ target }) => setKind(target.value)}
      >
        <option value="all">全部类型</option>
        {[...VISITOR_KINDS].map(([code, label]) => (
          <option key={code} value={code}>
            {label}
          </option>
        ))}
      </Select>
    </>
  )

  return (
    <Card title="最近访问" actions={visits.length > 0 && filters}>
      {items.length === 0 ? (
        <EmptyState icon="activity" text={visits.length ? '没有匹配的访问记录' : '暂无访问记录'} />
      ) : (
        <ul
          className="vyr-rows dense max-h-112 overflow-y-auto"
          aria-label="最近访问记录"
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keyboard scrolls it
          tabIndex={0}
        >
          {items.map((visit) => (
            <li key={visit.position}>
              <span className="muted num w-36 flex-none">{localTime(visit.created_at)}</span>
              <span className="flex w-24 flex-none items-center gap-1.5">
                <i
                  className="size-2 rounded-full"
                  style={{ background: visitorColor(visit.visitor_type) }}
                />
                {visitorKindLabel(visit.visitor_type)}
              </span>
              <span className="w-28 flex-none truncate">{visitPageLabel(visit.page_type)}</span>
              <span className="soft min-w-0 wrap-anywhere">
                {visit.ai_engine || visit.source_host || visit.path}
              </span>
            </li>
          ))}
        </ul>
      )}
      <PagerBar compact label="最近访问分页" unit="条访问" {...pager} />
    </Card>
  )
}
