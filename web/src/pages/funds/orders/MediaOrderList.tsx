import { useRef, useState } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { MEDIA_CATEGORIES, MEDIA_ITEM_STATES } from '../../../contracts/official-media/labels.ts'
import {
  parseMediaOrderPage,
  type MediaOrderPage,
} from '../../../contracts/official-media/orders.ts'
import { ensure } from '../../../contracts/readers.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { currentOwner } from '../../../session/owner.ts'
import { requestWalletRefresh } from '../../../session/wallet-refresh.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Stat } from '../../../ui/status/Stat.tsx'
import { LOAD_FAILURE, yuan } from '../media-widgets.tsx'
import { useMediaWriteJournal } from '../writes/media-write-journal.ts'
import { MediaWriteNotice } from '../writes/MediaWriteNotice.tsx'
import { MediaOrderDetailDialog } from './MediaOrderDetailDialog.tsx'
import { MediaOrderRow } from './MediaOrderRow.tsx'

const DESCRIPTION = '媒体投稿订单执行进度和发布结果'

const FIGURES = [
  { key: 'total', label: '全部投稿', color: 'var(--accent)' },
  { key: 'reviewing', label: '未处理', color: 'var(--warning)' },
  { key: 'publishing', label: '投稿中', color: 'var(--info)' },
  { key: 'completed', label: '已完成', color: 'var(--success)' },
] as const

/** A user's placements; with `admin` everybody's, as the platform fulfils them by hand. */
export function MediaOrderList({ admin = false }: { admin?: boolean }) {
  const [filters, setFilters] = useState({ keyword: '', category: '', state: '' })
  const [openOrderId, setOpenOrderId] = useState('')
  const orders = useOrders(filters, admin)
  const write = useMediaWriteJournal(orders.reload)
  const { data, error } = orders
  const filter = (change: Partial<typeof filters>) => setFilters({ ...filters, ...change })

  const refresh = (
    <Button
      kind={admin ? 'quiet' : 'secondary'}
      icon="refresh-cw"
      busy={orders.reading}
      onClick={orders.refresh}
    >
      刷新进度
    </Button>
  )

  return (
    <>
      {!admin && <PageHeader title="投稿进度" description={DESCRIPTION} actions={refresh} />}
      <Note>
        刷新读取的是本站保存的订单。自动投递的订单由服务定时向供应商查询发布结果；没有供应商编号的订单仍由平台人工处理。
      </Note>
      {!openOrderId && <MediaWriteNotice write={write} />}
      <Card className="vyr-figures">
        {FIGURES.map(({ key, label, color }) => (
          <Stat
            key={key}
            label={label}
            value={data && <span style={{ color }}>{data.summary[key]}</span>}
          />
        ))}
      </Card>
      <Card {...(admin && { title: '人工履约', description: DESCRIPTION, actions: refresh })}>
        <div className="vyr-card-head">
          <SearchBox
            className="w-72"
            placeholder="搜索标题、媒体或订单号"
            value={filters.keyword}
            onChange={(keyword) => filter({ keyword })}
          />
          <Select
            aria-label="媒体分类"
            value={filters.category}
            onChange={({ target }) => filter({ category: target.value })}
          >
            <Options of={{ '': '全部分类', ...MEDIA_CATEGORIES }} />
          </Select>
          <Select
            aria-label="投稿状态"
            value={filters.state}
            onChange={({ target }) => filter({ state: target.value })}
          >
            <Options of={{ '': '全部状态', ...MEDIA_ITEM_STATES }} />
          </Select>
        </div>
        {orders.loading && <ListSkeleton label="加载中…" />}
        {error && <LoadFailure text={error} onRetry={orders.reload} />}
        {data && !error && (
          <>
            {data.items.length === 0 && <EmptyState icon="megaphone" text="暂无投稿进度" />}
            <ul className="vyr-rows" aria-label="投稿记录">
              {data.items.map((item) => (
                <MediaOrderRow
                  key={item.id}
                  item={item}
                  onDetails={() => setOpenOrderId(item.orderId)}
                />
              ))}
            </ul>
          </>
        )}
        <PagerBar label="投稿记录分页" {...orders.pager} />
      </Card>
      {data && data.legacyItems.length > 0 && <LegacyOrders page={data} />}
      {openOrderId && (
        <MediaOrderDetailDialog
          key={openOrderId}
          orderId={openOrderId}
          admin={admin}
          write={write}
          onClose={() => setOpenOrderId('')}
        />
      )}
    </>
  )
}

function useOrders(filters: Record<string, string>, admin: boolean) {
  const isSyncWanted = useRef(false)
  const orders = useServerPaging(
    JSON.stringify([filters, admin]),
    async ({ page, pageSize: limit }, signal) => {
      const owner = currentOwner()
      const query = { page, limit, ...filters, sync: isSyncWanted.current }
      isSyncWanted.current = false
      const reply = parseMediaOrderPage(await OfficialMediaApi.orders(query, signal, admin))
      ensure(reply.page === page && reply.limit === limit, '投稿分页结果已变化，请重新加载')
      // What has been settled or released since the last look has changed the balance too.
      if (!admin && !signal.aborted) requestWalletRefresh(owner, ['media'])
      return reply
    },
    { failure: LOAD_FAILURE },
  )
  return {
    ...orders,
    refresh: () => {
      isSyncWanted.current = true
      orders.reload()
    },
  }
}

function LegacyOrders({ page }: { page: MediaOrderPage }) {
  return (
    <Card
      title="历史演示记录（未连接供应商）"
      description={`仅供查看，不代表真实投稿或扣款，不能按新订单处理。共 ${page.legacyTotal} 条。`}
    >
      <ul className="vyr-rows">
        {page.legacyItems.map(({ id, title, mediaName, amount }) => (
          <li key={id} className="soft dense">
            <span className="min-w-0 flex-1 wrap-anywhere">{dotted(title, mediaName)}</span>
            <span className="num">{amount === null ? '—' : yuan(amount)}</span>
          </li>
        ))}
      </ul>
    </Card>
  )
}
