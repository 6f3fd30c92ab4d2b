import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import { stepsUntil } from '../../../session/session-scope.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { ARTICLE_LIST_PATH } from '../articles/article-state.ts'
import { ForWebUser } from '../ForWebUser.tsx'
import { ArticleGroups } from './ArticleGroups.tsx'
import { BulkActions } from './BulkActions.tsx'
import {
  CATALOGUE_PAGE_SIZES,
  loadReceiptPage,
  readCatalogueQuery,
  type CataloguePage,
} from './catalogue-query.ts'
import { CatalogueFilters, type AddressChanges } from './CatalogueFilters.tsx'

/** All articles, or with `?request=` those of one generation. */
export function ArticlesPage() {
  const requestId = useSearchParams()[0].get('request')
  return (
    <ForWebUser refusal="请使用网页用户账号查看生成文章">
      <Catalogue key={JSON.stringify(requestId)} requestId={requestId} />
    </ForWebUser>
  )
}

function Catalogue({ requestId }: { requestId: string | null }) {
  const [address, setAddress] = useSearchParams()
  const query = readCatalogueQuery(address)
  const isReceipt = requestId !== null
  const key = JSON.stringify([requestId, query])
  const list = useResource<CataloguePage>(key, (signal) =>
    isReceipt
      ? loadReceiptPage(stepsUntil(signal), requestId, query)
      : ConsoleApi.articlesPage(query),
  )
  const action = useAction([list])
  const [selection, setSelection] = useState({ key, ids: [] as string[] })
  if (selection.key !== key) setSelection({ key, ids: [] })
  const select = (ids: string[]) => setSelection({ key, ids })

  const page = list.error ? undefined : list.data
  // The pager stays in place, and keeps the focus, while the next page loads.
  const [total, setTotal] = useState(0)
  if (page && page.total !== total) setTotal(page.total)
  const articles = page?.items ?? []
  const ids = articles.map(({ id }) => id)
  const isFiltered = Boolean(query.search || query.source || query.state)
  const waiting = action.busy || list.reading
  const catalogueHeading = isFiltered ? '筛选结果' : '全部文章'
  const noArticles = isReceipt
    ? '本次任务没有可查看的文章，其他任务不会显示在这里。'
    : '暂无文章，请在「内容生成」页面生成内容或自由创作。'

  const reload = () => {
    select([])
    list.reload()
  }
  const changeAddress = (changes: AddressChanges) => {
    const next = new URLSearchParams(address)
    for (const [name, value] of Object.entries({ page: '', ...changes })) {
      if (value) next.set(name, value)
      else next.delete(name)
    }
    action.dismiss()
    setAddress(next)
  }

  return (
    <>
      <PageHeader
        title="文章列表"
        description={isReceipt ? '仅查看和管理原生成任务对应的文章' : '搜索、查看和管理全部文章'}
        actions={
          !isReceipt && (
            <Link className="vyr-btn-primary" to="/generation/manual">
              <Icon name="pencil" />
              自由创作
            </Link>
          )
        }
      />
      {isReceipt && (
        <ReceiptCard
          receipt={page?.receipt}
          failed={list.error !== ''}
          disabled={waiting}
          onReload={reload}
        />
      )}
      <InlineMessage {...(list.error ? { text: list.error, ok: false } : action.message)} />
      <Card
        title={`${isReceipt ? '本次文章' : catalogueHeading}${page ? ` (${page.total})` : ''}`}
        actions={
          <Button kind="quiet" icon="refresh-cw" disabled={waiting} onClick={reload}>
            刷新列表
          </Button>
        }
      >
        <CatalogueFilters
          query={query}
          isFiltered={isFiltered}
          disabled={action.busy}
          onChange={changeAddress}
        />
        <div className="vyr-subbar">
          <Button
            small
            kind="quiet"
            className="-ml-2"
            disabled={waiting || ids.length === 0}
            onClick={() => select(toggleGroupSelection(selection.ids, ids))}
          >
            {groupSelectionState(selection.ids, ids) === 'all'
              ? '取消全选'
              : isReceipt
                ? '全选当前列表'
                : '全选本页'}
          </Button>
          <BulkActions
            articles={articles.filter(({ id }) => selection.ids.includes(id))}
            action={action}
            disabled={waiting}
            onDone={reload}
          />
        </div>
        {list.loading && <ListSkeleton label="正在读取文章..." />}
        {list.error && <EmptyState failed text="文章暂不可读取，请刷新重试。" />}
        {page?.items.length === 0 && (
          <EmptyState
            icon="file-text"
            text={isFiltered ? '没有符合筛选条件的文章。' : noArticles}
          />
        )}
        <ArticleGroups
          articles={articles}
          selected={selection.ids}
          disabled={waiting}
          onSelect={select}
        />
        {!list.error && (
          <PagerBar
            label="文章分页"
            unit="篇"
            total={total}
            page={query.page}
            pageSize={query.pageSize}
            pageSizeOptions={CATALOGUE_PAGE_SIZES}
            disabled={waiting}
            onPageChange={(number) => changeAddress({ page: String(number) })}
            onPageSizeChange={(size) => changeAddress({ pageSize: String(size) })}
          />
        )}
      </Card>
    </>
  )
}

interface ReceiptCardProps {
  receipt: CataloguePage['receipt']
  failed: boolean
  disabled: boolean
  onReload: () => void
}

function ReceiptCard({ receipt, failed, disabled, onReload }: ReceiptCardProps) {
  const without = failed ? '暂未取得原任务回执，当前不显示其他任务的文章。' : '正在核对原任务回执…'
  return (
    <Card
      padded
      title={receipt?.state.request.planName ?? '原生成任务'}
      actions={
        <>
          <Button kind="quiet" disabled={disabled} onClick={onReload}>
            刷新原任务文章
          </Button>
          <Link className="vyr-btn-secondary" to={ARTICLE_LIST_PATH}>
            查看全部文章
          </Link>
        </>
      }
    >
      <p role="status">
        {receipt
          ? `本次回执生成 ${receipt.state.completed} 篇，当前可查看 ${receipt.found} 篇。`
          : without}
      </p>
      {receipt && receipt.found < receipt.state.completed && (
        <p className="soft dense">部分原文章已删除或当前不可见，其他同名任务的文章不会混入。</p>
      )}
    </Card>
  )
}
