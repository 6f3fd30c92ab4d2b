/*
 * Carries an order item from placement to its end and moves the user's money along with it.
 * `placeOrder` freezes the total, and `advanceItem` then applies one row of `TRANSITIONS` at a
 * time, whether a person or the supplier acts. `followSupplier` plays the supplier by comparing
 * due times with the store's clock. Items of one order share the same order object, and so one
 * list of events.
 */
import { Refusal } from '../../http.ts'
import type { Store } from '../../store.ts'
import { moveMoney } from '../funds/money.ts'
import type {
  DeliveryState,
  ItemState,
  Medium,
  Order,
  OrderItem,
  PlacementKey,
} from './media-records.ts'

/** How long the supplier takes to accept an article, and then to publish it. */
const ACCEPT_MS = 2 * 60 * 1000
const PUBLISH_MS = 30 * 60 * 1000

interface Transition {
  from: ItemState[]
  to: ItemState
  /** The ledger's type, and what the price does to the balance and to what is frozen. */
  money?: [type: string, balance: number, held: number]
  /**
   * Applied only to an item that the supplier already has.
   */
  delivery?: DeliveryState
}

/**
 * The two numbers multiply the item's price. For 2350 cents, a capture takes 2350 from what is
 * frozen, a release moves 2350 from frozen back to the balance, and a refund adds 2350 to the
 * balance alone, since the capture has already emptied the frozen part.
 */
const TRANSITIONS = {
  start: { from: ['pending_review'], to: 'processing' },
  complete: {
    from: ['processing'],
    to: 'published',
    money: ['capture', 0, -1],
    delivery: 'published',
  },
  reject: {
    from: ['pending_review', 'processing'],
    to: 'rejected',
    money: ['release', 1, -1],
    delivery: 'rejected',
  },
  cancel: {
    from: ['pending_review'],
    to: 'cancelled',
    money: ['release', 1, -1],
    delivery: 'withdrawn',
  },
  refund: { from: ['published'], to: 'refunded', money: ['refund', 1, 0], delivery: 'withdrawn' },
} satisfies Record<string, Transition>
/**
 * `satisfies` checks the table but keeps its literal keys, so this is a union of the action names
 * and not just `string`.
 */
export type ItemAction = keyof typeof TRANSITIONS

export interface OrderLine {
  medium: Medium
  cents: number
  placement?: PlacementKey
}

/** Freezes the total and makes one item of each line. An order that can't be paid leaves no trace. */
export function placeOrder(store: Store, draft: Omit<Order, 'events'>, lines: OrderLine[]) {
  const { officialMedia } = store
  const order: Order = { ...draft, events: [] }
  const { userId, createdAt } = order
  const total = lines.reduce((sum, { cents }) => sum + cents, 0)
  // The money moves before any item is made, so a refusal here leaves nothing to undo.
  moveMoney(store, userId, 'media', {
    type: 'reserve',
    reason: `投稿《${order.article.title}》，${lines.length} 个媒体`,
    cents: -total,
    heldCents: total,
    operationId: order.id,
    createdAt,
  })
  return lines.map(({ medium, cents, placement }, index) => {
    const item: OrderItem = {
      id: `${order.id}-${index + 1}`,
      order,
      category: medium.category,
      mediaId: medium.id,
      mediaName: medium.name,
      placement,
      cents,
      state: 'pending_review',
      version: 1,
      publishedUrl: '',
      publishedAt: '',
      reason: '',
      updatedAt: createdAt,
      commands: [],
    }
    // Decided once, at placement. Connecting the supplier later doesn't hand it items that were
    // placed before.
    if (medium.externalId && officialMedia.isSupplierReady) {
      item.delivery = { state: 'queued', dueAt: Date.parse(createdAt) + ACCEPT_MS }
    }
    officialMedia.items.push(item)
    record(item, 'submit', { actorId: userId, reason: medium.name, at: createdAt })
    return item
  })
}

interface Deed {
  actorId: string
  reason: string
  at: string
  publishedUrl?: string
}

/** Every change of an item's state goes through here, together with its money. */
export function advanceItem(store: Store, item: OrderItem, action: ItemAction, deed: Deed): void {
  // The annotation widens the row's type, as not every row has `money` or `delivery`. The state is
  // checked before any money moves, so repeating an action can't pay out twice.
  const { from, to, money, delivery }: Transition = TRANSITIONS[action]
  if (!from.includes(item.state)) throw new Refusal(409, '当前状态不允许此操作，请刷新订单')
  if (money) {
    const [type, balance, held] = money
    moveMoney(store, item.order.userId, 'media', {
      type,
      reason: `${item.mediaName}：${deed.reason}`,
      cents: balance * item.cents,
      heldCents: held * item.cents,
      operationId: item.id,
      createdAt: deed.at,
    })
  }
  // The higher version makes writes based on the earlier view fail in `readWrite`.
  Object.assign(item, { state: to, version: item.version + 1, updatedAt: deed.at })
  item.reason = deed.reason
  if (action === 'complete') {
    Object.assign(item, { publishedUrl: deed.publishedUrl, publishedAt: deed.at })
  }
  // What the platform begins by hand before the supplier has it is no longer the supplier's.
  if (!hasReachedSupplier(item)) item.delivery = undefined
  // The whole object is replaced, which also drops `dueAt` and so ends the supplier's schedule.
  // `start` names no delivery state, so an accepted item keeps its due time.
  if (item.delivery && delivery) item.delivery = { state: delivery }
  record(item, action, deed)
}

/**
 * Rejected and withdrawn articles count as well, because the supplier did have them.
 */
export function hasReachedSupplier({ delivery }: OrderItem): boolean {
  return (
    delivery !== undefined && !['queued', 'retry', 'unknown', 'blocked'].includes(delivery.state)
  )
}

/** Does what the supplier would have done by now. It runs before every reply. */
export function followSupplier(store: Store): void {
  const now = store.now()
  const deed = (reason: string) => ({ actorId: 'supplier', reason, at: now.toISOString() })
  for (const item of store.officialMedia.items) {
    for (const command of item.commands) {
      if (command.state !== 'pending' || Date.parse(command.nextAttemptAt) > now.getTime()) continue
      Object.assign(command, { state: 'accepted', nextAttemptAt: '', updatedAt: now.toISOString() })
      if (command.action === 'urge') continue
      // An accepted withdrawal or refund ends the item either way: published items were already
      // paid for and are refunded, while those in progress only have their frozen money released.
      if (item.state === 'published') advanceItem(store, item, 'refund', deed('供应商已撤稿退款'))
      if (item.state === 'processing') advanceItem(store, item, 'reject', deed('供应商已撤稿'))
    }

    // Without a due time the supplier has nothing left to do. Otherwise an item takes one step per
    // run, so after a long pause one run accepts it and the next publishes it.
    const dueAt = item.delivery?.dueAt ?? Infinity
    if (dueAt > now.getTime()) continue
    if (item.state === 'pending_review') {
      // This must come before `advanceItem`, which would drop a delivery that is still queued. The
      // next step counts from the due time and not from now: an order of 12:00 is due at 12:02 and
      // then at 12:32, however late this runs.
      item.delivery = { state: 'accepted', dueAt: dueAt + PUBLISH_MS }
      advanceItem(store, item, 'start', deed('供应商已受理'))
    } else {
      const publishedUrl = `https://news.example/articles/${item.id}`
      advanceItem(store, item, 'complete', { ...deed('供应商已发布'), publishedUrl })
    }
  }
}

/**
 * The event's number is the length before the push, so the first is 0. Ids stay unique only while
 * events are never removed.
 */
function record(item: OrderItem, action: string, { actorId, reason, at }: Deed): void {
  const { id, events } = item.order
  events.push({
    id: `${id}/${events.length}`,
    itemId: item.id,
    actorId,
    action,
    reason,
    createdAt: at,
  })
}
