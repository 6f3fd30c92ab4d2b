import { useState } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import type { PanelProps } from '../shell/panel.ts'
import { PRODUCTS_MAX, staleKnowledgeTitles } from './product-rules.ts'
import { BuildOverlay, NewProductForm, StaleNotice } from './ProductBars.tsx'
import { ProductCard } from './ProductCard.tsx'
import { ProductCoverPicker } from './ProductCoverPicker.tsx'
import { keysOf, useProducts } from './use-products.ts'

const PRODUCT_VISIBILITY_FILTERS = [
  ['all', '全部'],
  ['visible', '显示中'],
  ['hidden', '已隐藏'],
] as const

/** The entries of the site's product menu, each with a page laid out from brand knowledge. */
export function WebsiteProductsPanel(props: PanelProps) {
  const list = useProducts(props)
  const { products, selected, knowledge, resource, action, locked } = list
  const { confirm, dialog } = useConfirm()
  const [filter, setFilter] = useState('all')
  const [pickingKey, setPickingKey] = useState<string>()

  const { matching, items, search, pager } = useFilteredPaging(
    products.filter(({ visible }) => filter === 'all' || visible === (filter === 'visible')),
    ({ name }) => [name],
    filter,
  )
  const toggle = (keys: string[]) => list.select(toggleGroupSelection(selected, keys))
  const stale = products.filter((product) => staleKnowledgeTitles(product, knowledge).length > 0)
  const picking = products.find(({ key }) => key === pickingKey)

  const remove = async (keys: string[], message: string, label: string) => {
    if (await confirm({ message, danger: true })) list.remove(keys, label)
  }
  const removeSelected = () =>
    remove(
      selected,
      `确定删除已选的 ${selected.length} 个产品？官网“产品服务”菜单会同步移除。`,
      '批量删除',
    )
  const batchButton = (label: string, isPossible: boolean, onClick: () => void) => (
    <Button small kind="quiet" disabled={locked || !isPossible} onClick={onClick}>
      {label}
    </Button>
  )
  const isAllSelected = groupSelectionState(selected, keysOf(matching)) === 'all'
  const hasSelection = selected.length > 0

  return (
    <Card
      data-website-products
      title="产品管理"
      description="产品支持显示、隐藏和删除；批量设置会同步官网“产品服务”下拉菜单"
      actions={
        <Button soft kind="primary" disabled={locked} onClick={() => list.save('保存产品配置')}>
          保存产品配置
        </Button>
      }
    >
      <div className="vyr-card-head" role="group" aria-label="筛选">
        <span className="soft dense">筛选</span>
        {PRODUCT_VISIBILITY_FILTERS.map(([key, label]) => (
          <Filter key={key} pressed={key === filter} onClick={() => setFilter(key)}>
            {label}
          </Filter>
        ))}
        <SearchBox className="ml-auto" placeholder="搜索产品名称" {...search} />
      </div>
      {stale.length > 0 && (
        <div className="border-b border-line px-5 py-3">
          <StaleNotice count={stale.length} locked={locked} onSync={() => list.sync(stale)} />
        </div>
      )}
      <div data-website-products-batch className="vyr-subbar gap-x-1">
        <b>批量设置</b>
        <span className="muted num mr-auto ml-2">已选 {selected.length} 项</span>
        {batchButton(isAllSelected ? '取消全选当前筛选' : '全选当前筛选', matching.length > 0, () =>
          toggle(keysOf(matching)),
        )}
        {batchButton('批量保存排序', products.length > 0, () => list.save('保存排序'))}
        {batchButton('批量显示', hasSelection, () => list.setVisible(selected, true, '批量显示'))}
        {batchButton('批量隐藏', hasSelection, () => list.setVisible(selected, false, '批量隐藏'))}
        {batchButton('批量删除', hasSelection, () => void removeSelected())}
      </div>
      {resource.loading && <EmptyState loading text="加载中…" />}
      {resource.error && <LoadFailure text={resource.error} onRetry={resource.reload} />}
      {resource.data && items.length === 0 && (
        <EmptyState
          icon="layers"
          text={products.length > 0 ? '当前筛选下没有产品' : '暂无产品，在下方输入名称新增'}
        />
      )}
      <ul className="vyr-rows is-tall">
        {items.map((row) => (
          <ProductCard
            key={row.key}
            row={row}
            knowledge={knowledge}
            staleTitles={staleKnowledgeTitles(row, knowledge)}
            busy={locked}
            checked={selected.includes(row.key)}
            onSelect={() => toggle([row.key])}
            onChange={(change) => list.change(row.key, change)}
            onRemove={() =>
              void remove([row.key], `确定删除产品「${row.name || '未命名'}」？`, '删除产品')
            }
            onPick={() => setPickingKey(row.key)}
            onGenerate={() => list.generate(row)}
            onSync={() => list.sync([row])}
            onUnlock={() => list.unlock(row.key)}
          />
        ))}
      </ul>
      <PagerBar label="产品管理分页" unit="个产品" {...pager} />
      <NewProductForm locked={locked} isFull={products.length >= PRODUCTS_MAX} onAdd={list.add} />
      {picking && (
        <ProductCoverPicker
          row={picking}
          album={list.album}
          onClose={() => setPickingKey(undefined)}
          onPick={(image) => {
            list.change(picking.key, { coverImageId: image?.id ?? '', coverUrl: image?.url ?? '' })
            setPickingKey(undefined)
          }}
        />
      )}
      {list.progress && <BuildOverlay {...list.progress} onClose={list.closeOverlay} />}
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      {dialog}
    </Card>
  )
}
