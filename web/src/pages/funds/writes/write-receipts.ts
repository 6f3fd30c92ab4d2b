import { isRecord } from '#bridge/shapes.ts'
import {
  areDistinct,
  MEDIA_INVALID,
  readMoneyNumber,
  readName,
} from '../../../contracts/official-media/fields.ts'
import type { ItemAction, MediaItemState } from '../../../contracts/official-media/labels.ts'
import {
  parseMediaOrderItem,
  parseSupplierCommand,
  type MediaOrderItem,
} from '../../../contracts/official-media/orders.ts'
import { ensure, requireObject } from '../../../contracts/readers.ts'
import type {
  ActionAttempt,
  CommandAttempt,
  MediaWriteAttempt,
  SubmitAttempt,
} from './write-attempts.ts'

/** All that is kept of a receipt: states and balances are always read afresh. */
export interface MediaWriteReceipt {
  orderId: string
}

type Reply = Record<string, unknown>

const STATE_AFTER: Readonly<Record<ItemAction, MediaItemState>> = {
  start: 'processing',
  complete: 'published',
  reject: 'rejected',
  cancel: 'cancelled',
  refund: 'refunded',
}

/** Throws unless the reply confirms this very attempt. Until one does, the write stays in doubt. */
export function checkMediaWriteReceipt(
  reply: unknown,
  attempt: MediaWriteAttempt,
): MediaWriteReceipt {
  ensure(isRecord(reply) && reply.success === true, '操作收据无法确认，请核对原操作')
  if (attempt.kind === 'supplier_command') return checkCommand(reply, attempt)
  readMoneyNumber(reply.mediaBalance)
  readMoneyNumber(reply.heldBalance)
  return attempt.kind === 'submit' ? checkSubmission(reply, attempt) : checkAction(reply, attempt)
}

export function parseStoredReceipt(value: unknown): MediaWriteReceipt {
  return { orderId: readName(requireObject(value, MEDIA_INVALID).orderId) }
}

function checkSubmission(reply: Reply, attempt: SubmitAttempt): MediaWriteReceipt {
  const { mode, providerState, results } = reply
  ensure(
    mode === 'manual' && providerState === 'not_sent' && Array.isArray(results),
    '投稿回执模式无法确认',
  )
  const items = results.map(parseMediaOrderItem)
  const orderId = readName(reply.orderId)
  const isAsQuoted = (item: MediaOrderItem) => {
    const quoted = attempt.media.find(({ id }) => id === item.mediaId)
    return (
      item.userId === attempt.actorId &&
      item.category === attempt.category &&
      item.orderId === orderId &&
      item.amount === quoted?.amount &&
      (!item.placement || !quoted.placement || item.placement.key === quoted.placement)
    )
  }
  ensure(
    items.length === attempt.media.length &&
      areDistinct(items.map(({ mediaId }) => mediaId)) &&
      items.every(isAsQuoted),
    '投稿回执与已确认报价不一致',
  )
  return { orderId }
}

function checkAction(reply: Reply, attempt: ActionAttempt): MediaWriteReceipt {
  const item = parseMediaOrderItem(reply.item)
  ensure(
    isItemOf(attempt, item) &&
      item.state === STATE_AFTER[attempt.body.action] &&
      item.version === attempt.body.expectedVersion + 1 &&
      item.amount === attempt.amount,
    '处理回执与已确认操作不一致',
  )
  return { orderId: item.orderId }
}

function checkCommand(reply: Reply, attempt: CommandAttempt): MediaWriteReceipt {
  const item = parseMediaOrderItem(reply.item)
  const { action } = parseSupplierCommand(reply.command)
  ensure(
    isItemOf(attempt, item) && action === attempt.body.action,
    '供应商指令回执与已确认操作不一致',
  )
  return { orderId: item.orderId }
}

function isItemOf(attempt: ActionAttempt | CommandAttempt, item: MediaOrderItem): boolean {
  const { itemId, orderId, ownerId } = attempt
  return item.id === itemId && item.orderId === orderId && item.userId === ownerId
}
