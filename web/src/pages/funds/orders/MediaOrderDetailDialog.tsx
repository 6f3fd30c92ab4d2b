import { useState } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { ITEM_ACTION_LABELS } from '../../../contracts/official-media/labels.ts'
import {
  parseMediaOrderDetail,
  type MediaOrderDetail,
} from '../../../contracts/official-media/orders.ts'
import { keyOf } from '../../../contracts/readers.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { currentOwner } from '../../../session/owner.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { LOAD_FAILURE, MediaDialog, yuan } from '../media-widgets.tsx'
import { htmlToPlainText } from '../plain-text.ts'
import type { MediaWrite } from '../writes/media-write-journal.ts'
import { MediaWriteNotice } from '../writes/MediaWriteNotice.tsx'
import { OperationForm, type Operation } from './OperationForm.tsx'
import { OrderItemCard } from './OrderItemCard.tsx'

interface MediaOrderDetailDialogProps {
  orderId: string
  admin: boolean
  write: MediaWrite
  onClose: () => void
}

export function MediaOrderDetailDialog(props: MediaOrderDetailDialogProps) {
  const { orderId, admin, write, onClose } = props
  const actor = { userId: currentOwner().userId, admin }
  // `turn` counts the presses: each one begins with an empty form.
  const [chosen, setChosen] = useState<{ operation: Operation; turn: number }>()
  const detail = useResource(
    JSON.stringify([orderId, write.record?.status === 'succeeded']),
    (signal) => OfficialMediaApi.detail(orderId, signal).then(parseMediaOrderDetail),
    { failure: LOAD_FAILURE },
  )
  const order = detail.error ? undefined : detail.data

  const goOn = () => {
    setChosen(undefined)
    detail.reload()
  }

  return (
    <MediaDialog title="投稿详情与稿件" width={760} onClose={onClose}>
      {detail.loading && <ListSkeleton label="加载中…" />}
      {detail.error && <LoadFailure text={detail.error} onRetry={detail.reload} />}
      {order && <OrderSummary order={order} />}
      {order?.items.map((item) => (
        <OrderItemCard
          key={item.id}
          item={item}
          actor={actor}
          locked={write.locked || detail.locked}
          onChoose={(operation) => setChosen({ operation, turn: (chosen?.turn ?? 0) + 1 })}
        >
          {chosen?.operation.item.id === item.id && !write.locked && (
            <OperationForm
              key={chosen.turn}
              operation={chosen.operation}
              actor={actor}
              onConfirm={(attempt) => void write.start(attempt)}
            />
          )}
        </OrderItemCard>
      ))}
      {order && <OrderHistory events={order.events} />}
      {(write.record || write.error) && (
        <div className="vyr-feedback-actions *:w-full">
          <MediaWriteNotice write={write} onContinue={goOn} />
        </div>
      )}
    </MediaDialog>
  )
}

function OrderSummary({ order: { total, article, remark } }: { order: MediaOrderDetail }) {
  return (
    <>
      <Note>
        <b>媒体投递与履约</b>
        <p>
          订单金额 {yuan(total)}
          。已投递的稿件由服务定时查询结果。供应商撤稿或拒稿会释放冻结额度；已结算后撤稿会退回额度。
        </p>
      </Note>
      <section className="grid gap-2 wrap-anywhere">
        <div>
          <h3>{article.title}</h3>
          <p className="muted cap">稿件以提交时的快照为准</p>
        </div>
        <div className="vyr-evidence soft dense max-h-32 overflow-y-auto whitespace-pre-line">
          {htmlToPlainText(article.content).trim()}
        </div>
        {remark && <p className="dense">投稿备注：{remark}</p>}
      </section>
    </>
  )
}

function OrderHistory({ events }: Pick<MediaOrderDetail, 'events'>) {
  return (
    <section className="grid gap-1">
      <h3>处理记录</h3>
      {events.length === 0 && <p className="muted dense">暂无处理记录</p>}
      <ol className="dense grid grid-cols-[auto_auto_1fr] gap-x-4 gap-y-1">
        {events.map(({ id, action, createdAt, reason }) => (
          <li key={id} className="col-span-full grid grid-cols-subgrid">
            <span>
              {keyOf(ITEM_ACTION_LABELS)(action) ? ITEM_ACTION_LABELS[action] : '创建投稿'}
            </span>
            <span className="muted num">{localTime(createdAt)}</span>
            <span className="soft wrap-anywhere">{reason}</span>
          </li>
        ))}
      </ol>
    </section>
  )
}
