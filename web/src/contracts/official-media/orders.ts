/*
 * Turns order replies into pages of items and into single orders, and throws on a member that
 * can't be confirmed. Both ways lead through `parseMediaOrderItem`, which hands the delivery and
 * the supplier's commands to readers of their own. Checks that span several rows follow once the
 * rows are read: the paging must agree with the items it covers, and an order must own all of its
 * items.
 */
import { oneOf } from '#bridge/shapes.ts'
import { ensure, keyOf, requireObject } from '../readers.ts'
import {
  areDistinct,
  isSameMoney,
  MEDIA_INVALID,
  readCount,
  readKey,
  readList,
  readMoney,
  readName,
  readPaging,
  readText,
  readTime,
  readTimeOrEmpty,
} from './fields.ts'
import {
  checkMediaCategory,
  MEDIA_ITEM_STATES,
  SUPPLIER_COMMAND_LABELS,
  SUPPLIER_COMMAND_STATE_LABELS,
} from './labels.ts'
import { parseMediaArticle, readChosenPlacement } from './quote.ts'

/** One medium of an order. Each is fulfilled, and paid, on its own. */
export type MediaOrderItem = ReturnType<typeof parseMediaOrderItem>
export type MediaOrderPage = ReturnType<typeof parseMediaOrderPage>
export type MediaOrderDetail = ReturnType<typeof parseMediaOrderDetail>
export type SupplierCommandRecord = ReturnType<typeof parseSupplierCommand>

/**
 * A reply that reports more attempts than this is refused; 0 passes.
 */
export const MAX_COMMAND_ATTEMPTS = 2

/**
 * How far the supplier has got, apart from the item's own `state`: the two sets share names such
 * as `published`, but an item is never `queued` and a delivery never `refunded`.
 */
const isDeliveryState = oneOf([
  'queued',
  'retry',
  'unknown',
  'accepted',
  'published',
  'rejected',
  'blocked',
  'withdrawn',
  'refund_requested',
  'refund_refused',
])

export function parseMediaOrderItem(value: unknown) {
  const item = requireObject(value, MEDIA_INVALID)
  const { state, delivery, supplierCommands = [] } = item
  // `state` is narrowed here and returned as it is. The number in `status`, the mode, the provider
  // state and the source of the result are only checked and don't reach the item.
  ensure(
    keyOf(MEDIA_ITEM_STATES)(state) &&
      oneOf([-2, -1, 0, 1, 2])(item.status) &&
      item.mode === 'manual' &&
      item.providerState === 'not_sent' &&
      oneOf(['none', 'manual'])(item.resultSource),
    '订单履约状态无法确认',
  )
  // Comes after the state and before the placement, so an item with a wrong price and an unknown
  // placement is refused for its price. An amount of zero is refused as well.
  const amount = readMoney(item.amount)
  ensure(isSameMoney(item.price, amount), '订单金额无法确认')
  // Members are read in the order written here, which decides the message when several are wrong:
  // delivery, commands and placement come before the ids.
  return {
    /** Only where the supplier delivers; the platform does the others by hand. */
    delivery: delivery === undefined ? undefined : parseDelivery(delivery),
    supplierCommands: parseSupplierCommands(supplierCommands),
    placement: readChosenPlacement(item.placement, item.placementLabel, '订单投放版位无法确认'),
    id: readName(item.id),
    orderId: readName(item.orderId),
    userId: readName(item.userId),
    category: checkMediaCategory(item.category),
    mediaId: readName(item.mediaId),
    mediaName: readName(item.mediaName, 200),
    title: readText(item.title, 1000),
    amount,
    state,
    statusLabel: readText(item.statusLabel, 100),
    version: readCount(item.version, 1),
    /** The supplier's order number. */
    xwyOrderNum: readText(item.xwyOrderNum, 200),
    publishedUrl: readText(item.publishedUrl, 2048),
    reason: readText(item.reason, 1000),
    createdAt: readTime(item.createdAt),
    updatedAt: readTime(item.updatedAt),
    publishedAt: readTimeOrEmpty(item.publishedAt),
  }
}

export function parseSupplierCommand(value: unknown) {
  const command = requireObject(value, MEDIA_INVALID)
  const action = readKey(command.action, SUPPLIER_COMMAND_LABELS, '供应商指令类型无法确认')
  const state = readKey(command.state, SUPPLIER_COMMAND_STATE_LABELS, '供应商指令状态无法确认')
  const attempts = readCount(command.attempts)
  // The count is whole and not negative by now, so with a limit of 2 only 0, 1 and 2 remain.
  ensure(attempts <= MAX_COMMAND_ATTEMPTS, '供应商指令次数无法确认')
  return {
    action,
    state,
    attempts,
    reason: readText(command.reason, 200),
    lastError: readText(command.lastError, 500),
    nextAttemptAt: readTimeOrEmpty(command.nextAttemptAt),
    updatedAt: readTime(command.updatedAt),
  }
}

export function parseMediaOrderPage(reply: unknown) {
  const page = requireObject(reply, MEDIA_INVALID)
  const summary = requireObject(page.summary, MEDIA_INVALID)
  const { items: listed, mode, syncSupported, legacyItems = [] } = page
  // `syncSupported` has to be a plain false; a page that leaves it out is refused.
  ensure(
    Array.isArray(listed) && mode === 'manual' && syncSupported === false,
    '投稿列表响应无法确认',
  )
  // Has to come before `readPaging`, which needs the ids to find repeated rows and the number of
  // rows to compare: four items under a total of 3 are refused.
  const items = listed.map(parseMediaOrderItem)
  // Without `legacyItems` the old list is empty and its total 0, whatever `legacyTotal` says. With
  // a list, even an empty one, the total must be a valid count.
  return {
    ...readPaging(page, items, '投稿分页信息无法确认'),
    items,
    summary: {
      total: readCount(summary.total),
      reviewing: readCount(summary.reviewing),
      publishing: readCount(summary.publishing),
      completed: readCount(summary.completed),
    },
    /** Demonstration orders from before there was a supplier. */
    legacyItems: readList(legacyItems, '历史演示记录格式无法确认', 100).map(parseLegacyItem),
    legacyTotal: page.legacyItems === undefined ? 0 : readCount(page.legacyTotal),
  }
}

export function parseMediaOrderDetail(reply: unknown) {
  const order = requireObject(reply, MEDIA_INVALID)
  const items = readList(order.items, '投稿详情无法确认').map(parseMediaOrderItem)
  const events = readList(order.events, '投稿详情无法确认').map(parseEvent)
  const id = readName(order.id)
  const userId = readName(order.userId)
  // One foreign item refuses the whole order instead of being left out. The length is asked for
  // separately because `every` holds for an empty list, and an order without items is refused too.
  ensure(
    items.length > 0 && items.every((item) => item.orderId === id && item.userId === userId),
    '投稿详情所属账号无法确认',
  )
  // The article goes through the reader that quotes use, so both have one shape.
  return {
    id,
    userId,
    quoteId: readName(order.quoteId),
    /** As it was when it was submitted. */
    article: parseMediaArticle(order.article),
    remark: readText(order.remark, 1000),
    total: readMoney(order.total),
    createdAt: readTime(order.createdAt),
    items,
    events,
  }
}

/**
 * Holds at most one command for each of the three actions, so a second `withdraw` refuses the list
 * even when there is room for it.
 */
function parseSupplierCommands(value: unknown): SupplierCommandRecord[] {
  const commands = readList(value, '供应商指令列表无法确认', 3).map(parseSupplierCommand)
  ensure(areDistinct(commands.map(({ action }) => action)), '供应商指令类型重复')
  return commands
}

/**
 * Unlike a command, a delivery has no upper limit on its attempts. Its label is the reply's own
 * and can't be blank.
 */
function parseDelivery(value: unknown) {
  const { state, label, attempts } = requireObject(value, MEDIA_INVALID)
  ensure(isDeliveryState(state), '供应商履约状态无法确认')
  return { state, label: readName(label, 100), attempts: readCount(attempts) }
}

/**
 * Asks less than a current item does: the title, the medium's name and the time may be empty, and
 * the amount may be null or zero. Both marks of an old record must be there, so a current item
 * can't slip in.
 */
function parseLegacyItem(value: unknown) {
  const item = requireObject(value, MEDIA_INVALID)
  ensure(item.legacy === true && item.state === 'legacy', '历史演示记录状态无法确认')
  return {
    id: readName(item.id),
    title: readText(item.title, 1000),
    mediaName: readText(item.mediaName, 200),
    createdAt: readTimeOrEmpty(item.createdAt),
    amount: item.amount === null ? null : readMoney(item.amount, true),
  }
}

/**
 * The three ids can't be blank, but the action is any text of up to 100 characters: it isn't
 * matched against `ITEM_ACTION_LABELS`, so code that looks up a label needs an answer for unknown
 * ones.
 */
function parseEvent(value: unknown) {
  const event = requireObject(value, MEDIA_INVALID)
  return {
    id: readName(event.id),
    itemId: readName(event.itemId),
    actorId: readName(event.actorId),
    action: readText(event.action, 100),
    reason: readText(event.reason, 1000),
    createdAt: readTime(event.createdAt),
  }
}
