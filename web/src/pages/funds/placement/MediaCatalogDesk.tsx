import { useState } from 'react'
import { MAX_ORDER_MEDIA } from '../../../contracts/official-media/labels.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { SelectionBar } from '../../../ui/lists/SelectionBar.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { ErrorNotice, yuan } from '../media-widgets.tsx'
import { cartTotal, type Cart, type CartChange } from './cart.ts'
import { defaultCatalogFilters, isUnfiltered } from './catalog-filters.ts'
import { CatalogFacets } from './CatalogFacets.tsx'
import { CatalogSearch } from './CatalogSearch.tsx'
import { MediaSheet } from './MediaSheet.tsx'
import type { Catalog } from './use-catalog.ts'

const CLOSED = '媒体投放当前未开启'

interface MediaCatalogDeskProps {
  catalog: Catalog
  cart: Cart
  locked: boolean
  /** Why the last click changed less than it should have. */
  refusal: string
  onCartChange: (change: CartChange) => void
  onNext: () => void
}

/** The first step of a placement: finding media and putting them into the cart. */
export function MediaCatalogDesk(props: MediaCatalogDeskProps) {
  const { catalog, cart, locked, refusal, onCartChange, onNext } = props
  const { category, filters, change, shown, loading, error } = catalog
  const [unfolded, setUnfolded] = useState(false)
  // Facets and search hold typed texts of their own, and begin anew with each clearing.
  const [clearings, setClearings] = useState(0)

  if (!shown) {
    return (
      <Card>
        {error ? (
          <LoadFailure text={error} onRetry={catalog.reload} />
        ) : (
          <ListSkeleton label="加载媒体列表…" />
        )}
      </Card>
    )
  }
  const closed = !shown.enabled
  const noMatch = closed ? CLOSED : '没有符合条件的媒体'

  const clearFilters = () => {
    change(defaultCatalogFilters(category, filters.limit))
    setClearings(clearings + 1)
  }

  return (
    <>
      {closed && shown.media.length > 0 && <Note tone="warning">{CLOSED}</Note>}
      <Card>
        <fieldset key={clearings} className="min-w-0" disabled={locked} aria-label="筛选媒体">
          <CatalogFacets catalog={catalog} unfolded={unfolded} />
          <CatalogSearch catalog={catalog}>
            <Button kind="quiet" disabled={isUnfiltered(filters, category)} onClick={clearFilters}>
              清空条件
            </Button>
            <Button
              kind="quiet"
              icon={unfolded ? 'chevron-up' : 'chevron-down'}
              aria-expanded={unfolded}
              onClick={() => setUnfolded(!unfolded)}
            >
              {unfolded ? '收起条件' : '更多条件'}
            </Button>
            <span className="muted dense num ml-auto" role="status">
              {loading ? '正在筛选…' : `共 ${shown.total.toLocaleString('zh-CN')} 个媒体`}
            </span>
          </CatalogSearch>
        </fieldset>
        {shown.media.length === 0 ? (
          <EmptyState
            icon="newspaper"
            loading={loading}
            text={loading ? '正在加载媒体…' : noMatch}
          />
        ) : (
          <MediaSheet
            category={category}
            media={shown.media}
            cart={cart}
            inert={closed || locked}
            isOutdated={loading || error !== ''}
            onCartChange={onCartChange}
          />
        )}
        <PagerBar
          label="媒体分页"
          total={shown.total}
          page={filters.page}
          pageSize={filters.limit}
          disabled={loading}
          onPageChange={(page) => change({ page })}
          onPageSizeChange={(limit) => change({ limit })}
        />
      </Card>
      <ErrorNotice message={error} onRetry={catalog.reload} />
      {cart.length > 0 && (
        <SelectionBar
          aria-label="已选媒体"
          summary={
            <span className="num flex flex-wrap gap-x-4">
              <span>{`已选 ${cart.length} / ${MAX_ORDER_MEDIA}`}</span>
              <b>合计 {yuan(cartTotal(cart))}</b>
              {refusal && <span className="text-danger">{refusal}</span>}
            </span>
          }
        >
          <Button
            kind="quiet"
            disabled={locked}
            onClick={() => onCartChange({ cart: [], overflowed: false })}
          >
            清空已选
          </Button>
          <Button kind="primary" disabled={locked || closed} onClick={onNext}>
            选择稿件
          </Button>
        </SelectionBar>
      )}
    </>
  )
}
