/*
 * Lists placed orders and takes the writes that change them, for the users who own them and for
 * the platform. Both kinds of write pass through `readWrite`, which finds the item among those the
 * caller may see and checks its version. An action then changes state and money at once through
 * `advanceItem`. A supplier command is only stored as pending on the item, and `followSupplier`
 * carries it out once its time has come.
 */
import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  forbidden,
  found,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import type { Account } from '../accounts/accounts.ts'
import { walletKey } from '../funds/money.ts'
import type { ItemState, OrderItem, SupplierCommand } from './media-records.ts'
import { amountText, holds, itemReply, limitedPage } from './media-replies.ts'
import { advanceItem } from './order-life.ts'

const URGE_PAUSE_MS = 4 * 60 * 60 * 1000
/** How long the supplier takes to answer a command. */
const COMMAND_MS = 5_000

/**
 * Wallets count in cents and replies in yuan, so 28350 held cents become 283.5. A user without a
 * media wallet gets zeros.
 */
export function mediaBalances(store: Store, userId: string) {
  const { balanceCents = 0, heldCents = 0 } = store.wallets.get(walletKey(userId, 'media')) ?? {}
  return { mediaBalance: balanceCents / 100, heldBalance: heldCents / 100 }
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/official-media')
  const { items, legacyItems } = store.officialMedia

  // Lookups start from this list, so someone else's item is answered like one that doesn't exist,
  // with 404 and not 403.
  const itemsFor = (account: Account) => items.filter(({ order }) => maySee(account, order))

  const listOrders = (c: ServiceContext, account: Account) => {
    const { keyword, category, state } = c.req.query()
    const all = itemsFor(account)
    const matching = all.filter(
      (item) =>
        holds(keyword, item.order.article.title, item.mediaName, item.id) &&
        (!category || item.category === category) &&
        (!state || item.state === state),
    )
    // Items are stored oldest first, so the copy is reversed to put the newest on page one.
    // `paging.total` counts the matches, while the summary below counts all the caller's items
    // whatever the filters.
    const { rows, paging } = limitedPage(c, matching.toReversed())
    const count = (wanted: ItemState) => all.filter((item) => item.state === wanted).length
    const legacy = legacyItems.filter((item) => maySee(account, item))
    return c.json({
      ...paging,
      items: rows.map(itemReply),
      syncSupported: false,
      summary: {
        total: all.length,
        reviewing: count('pending_review'),
        publishing: count('processing'),
        completed: count('published'),
      },
      legacyItems: legacy.map((item) => ({ ...item, legacy: true, state: 'legacy' })),
      legacyTotal: legacy.length,
    })
  }

  /** The item that a write is about, as long as the writer has seen its present version. */
  const readWrite = async (c: ServiceContext) => {
    const account = caller(c, 'user', 'platform')
    if (!c.req.header('idempotency-key')) throw new Refusal(400, '缺少请求标识')
    const body = await readBody(c)
    const item = found(itemsFor(account).find(({ id }) => id === c.req.param('itemId')))
    // The version is compared before the handlers look at the action, so a writer with an old view
    // gets a conflict whatever they asked for.
    assertCurrent(body.expectedVersion, item.version)
    const { reason } = body
    // Only an urge may come without a reason.
    if (!isText(reason, body.action === 'urge' ? 0 : 1, 200)) {
      throw new Refusal(400, '请填写 1 至 200 字原因')
    }
    return { account, item, body, reason }
  }

  app.get('/orders', (c) => listOrders(c, caller(c, 'user')))
  app.get('/admin/orders', (c) => listOrders(c, caller(c, 'platform')))

  app.get('/orders/:orderId', (c) => {
    const parts = itemsFor(caller(c, 'user', 'platform')).filter(
      ({ order }) => order.id === c.req.param('orderId'),
    )
    // `parts[0]` is undefined both for an unknown order and for one the caller may not see, and
    // `found` refuses both. The total includes items that were since cancelled or refunded.
    return c.json({
      ...found(parts[0]).order,
      total: amountText(parts.reduce((sum, { cents }) => sum + cents, 0)),
      items: parts.map(itemReply),
    })
  })

  app.post('/items/:itemId/action', async (c) => {
    const { account, item, body, reason } = await readWrite(c)
    const { action, publishedUrl = '' } = body
    if (!oneOf(['start', 'complete', 'reject', 'cancel', 'refund'])(action)) {
      throw new Refusal(400, '订单操作无效')
    }
    // Users may only cancel, and `advanceItem` allows that only while the item is pending review.
    if (account.role !== 'platform' && action !== 'cancel') throw forbidden()
    if (!isText(publishedUrl, action === 'complete' ? 1 : 0, 2048)) {
      throw new Refusal(400, '请填写发布链接')
    }
    // Rejecting releases the user's money, while a supplier that has accepted the article may
    // still publish it. The platform must therefore confirm first that it won't.
    const isWithSupplier = item.delivery?.state === 'accepted'
    if (action === 'reject' && isWithSupplier && body.supplierNotAcceptedConfirmed !== true) {
      throw new Refusal(409, '稿件已交给供应商，请先核实其未受理或已撤回')
    }
    const at = store.now().toISOString()
    advanceItem(store, item, action, { actorId: account.id, reason, at, publishedUrl })
    // These are the balances of the item's owner, which matters when the platform is the caller.
    return c.json({
      success: true,
      item: itemReply(item),
      ...mediaBalances(store, item.order.userId),
    })
  })

  app.post('/items/:itemId/supplier-command', async (c) => {
    const { account, item, body, reason } = await readWrite(c)
    const { action } = body
    if (!oneOf(['withdraw', 'urge', 'refund'])(action)) throw new Refusal(400, '供应商指令无效')
    if (account.role !== 'platform' && action === 'refund') throw forbidden()
    const now = store.now()
    // An item keeps at most one command of each action, because a new one replaces its predecessor
    // below.
    const earlier = item.commands.find((command) => command.action === action)
    if (!takesCommand(item, action) || (earlier && isBlocking(earlier, now))) {
      throw new Refusal(409, '当前状态不允许提交该供应商指令，请刷新订单')
    }
    const command: SupplierCommand = {
      action,
      state: 'pending',
      attempts: (earlier?.attempts ?? 0) + 1,
      reason,
      lastError: '',
      nextAttemptAt: new Date(now.getTime() + COMMAND_MS).toISOString(),
      updatedAt: now.toISOString(),
    }
    // The replacement carries on the count of attempts. The item's version stays as it is, so it
    // is `isBlocking`, not the version check, that stops the same command from being sent twice in
    // a row.
    item.commands = [...item.commands.filter((other) => other !== earlier), command]
    return c.json({ success: true, item: itemReply(item), command })
  })

  return app
}

function maySee(account: Account, { userId }: { userId: string }): boolean {
  return account.role === 'platform' || account.id === userId
}

/**
 * While the supplier is working on an article it takes every command. After publication, or after
 * a refused refund, only a refund makes sense.
 */
function takesCommand({ delivery }: OrderItem, action: SupplierCommand['action']): boolean {
  const isRefundable = delivery?.state === 'published' || delivery?.state === 'refund_refused'
  return delivery?.state === 'accepted' || (isRefundable && action === 'refund')
}

/**
 * A command blocks its own kind while it is unanswered and for good after two attempts. An urge
 * also blocks for four hours from `updatedAt`, which is set again when the supplier accepts it.
 */
function isBlocking({ action, state, attempts, updatedAt }: SupplierCommand, now: Date): boolean {
  const isCooling = action === 'urge' && now.getTime() - Date.parse(updatedAt) < URGE_PAUSE_MS
  return state === 'pending' || state === 'unknown' || attempts >= 2 || isCooling
}
