import { useMemo, useState } from 'react'
import { PlatformCatalogue } from '../../../domain/platform-catalogue.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LocalPager } from '../controls/LocalPager.tsx'
import type { WorkspaceData } from '../data/use-workspace-data.ts'
import {
  ARTICLE_FILTERS,
  ARTICLE_SORT_OPTIONS,
  sortArticleRows,
  type ArticleSort,
} from './article-order.ts'
import { isAvailable } from './article-rows.ts'
import { ArticlePublishRow, type ArticleRowContext } from './ArticlePublishRow.tsx'

/** The synced articles, each with how it stands on the platforms. */
export function ArticlePublishList(context: ArticleRowContext) {
  const { listing, selected, onSelect } = context
  const { accounts, articleRows: rows } = listing
  const [filter, setFilter] = useState(ARTICLE_FILTERS[0]!)
  const [platform, setPlatform] = useState('')
  const [search, setSearch] = useState('')
  const [sort, setSort] = useState<ArticleSort>('unpublished')

  const counts = useMemo(
    () => ARTICLE_FILTERS.map(({ keeps }) => rows.filter(keeps).length),
    [rows],
  )
  const sorted = useMemo(() => sortArticleRows(rows, sort), [rows, sort])
  const shown = useMemo(() => {
    const wanted = search.trim().toLowerCase()
    const onPlatform = accounts.filter(({ platformKey }) => platformKey === platform)
    return sorted.filter(
      (row) =>
        filter.keeps(row) &&
        (!wanted || row.article.title.toLowerCase().includes(wanted)) &&
        (!platform || onPlatform.some((account) => isAvailable(row, account))),
    )
  }, [sorted, filter, search, platform, accounts])
  const paging = useLocalPaging(shown, JSON.stringify([filter.label, platform, search, sort]))

  const pageIds = paging.items.map(({ article }) => article.id)
  const pageSelection = groupSelectionState(selected, pageIds)
  const platforms = PlatformCatalogue.filter(
    ({ key }) =>
      key === platform || accounts.some(({ bound, platformKey }) => bound && platformKey === key),
  )
  const pager = {
    paging,
    label: '文章发布分页',
    unit: '篇',
    dataRangeAttr: 'data-article-page-range',
  } as const

  return (
    <Card aria-label="文章与平台发布状态" data-paged-list tabIndex={-1}>
      <div className="vyr-card-head">
        <div className="vyr-actions grow" role="group" aria-label="文章筛选">
          {ARTICLE_FILTERS.map((option, index) => (
            <Filter
              key={option.label}
              pressed={option === filter}
              warning={option.warns && counts[index]! > 0}
              onClick={() => setFilter(option)}
            >
              {listing.loaded ? `${option.label} ${counts[index]}` : option.label}
            </Filter>
          ))}
        </div>
        <SearchBox compact placeholder="搜索文章标题" value={search} onChange={setSearch} />
        <Select
          small
          className="w-auto max-wide:max-w-36"
          aria-label="尚未安排的平台"
          value={platform}
          onChange={(event) => setPlatform(event.target.value)}
        >
          <option value="">所有平台</option>
          {platforms.map(({ key, name }) => (
            <option key={key} value={key}>{`尚未安排 · ${name}`}</option>
          ))}
        </Select>
      </div>
      <div className="vyr-subbar">
        <CheckBox
          className="mr-auto"
          aria-label="选择本页文章"
          checked={pageSelection === 'all'}
          mixed={pageSelection === 'partial'}
          disabled={pageIds.length === 0 || listing.error !== ''}
          onChange={() => onSelect(toggleGroupSelection(selected, pageIds))}
        >
          {`选择本页 ${pageIds.length} 篇`}
        </CheckBox>
        <div className="flex items-center gap-3.5" role="group" aria-label="文章排序">
          <span className="muted">排序：</span>
          {ARTICLE_SORT_OPTIONS.map(({ key, label }) => (
            <button
              key={key}
              type="button"
              className="vyr-sort muted aria-pressed:font-semibold aria-pressed:text-(--text)"
              aria-pressed={key === sort}
              onClick={() => setSort(key)}
            >
              {label}
            </button>
          ))}
        </div>
        <LocalPager {...pager} above />
      </div>
      {shown.length === 0 ? (
        <NoArticles listing={listing} />
      ) : (
        <ul className="vyr-rows is-tall">
          {paging.items.map((row) => (
            <ArticlePublishRow key={row.article.id} row={row} {...context} />
          ))}
        </ul>
      )}
      <LocalPager {...pager} />
    </Card>
  )
}

function NoArticles({ listing }: { listing: WorkspaceData }) {
  if (listing.loading) return <ListSkeleton label="正在同步文章" />
  if (listing.error) return <EmptyState failed text="文章暂时无法加载" />
  if (listing.articles.length > 0) return <EmptyState icon="search" text="没有符合筛选条件的文章" />
  return <EmptyState icon="file-text" text="暂无同步文章，请在网页端确认文章后同步。" />
}
