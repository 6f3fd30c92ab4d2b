/*
 * Shapes stored records into what the API returns and holds the small helpers for prices, paging
 * and searching that the routes share. Amounts are stored as whole cents and leave here both as
 * text with two decimals and as a number in yuan. `mediumReply` is the view for users, and
 * `adminMediumReply` adds the purchase price and markup to it.
 */
import type { ServiceContext } from '../../http.ts'
import type { Article } from '../content/articles.ts'
import { PLACEMENT_LABELS, type ItemState, type Medium, type OrderItem } from './media-records.ts'
import { hasReachedSupplier } from './order-life.ts'

/**
 * Cancelled and refunded share the number -2, so a client must read `state` or the label to tell
 * them apart.
 */
const STATES: Record<ItemState, { status: number; statusLabel: string }> = {
  pending_review: { status: 0, statusLabel: '待人工处理' },
  processing: { status: 1, statusLabel: '人工处理中' },
  published: { status: 2, statusLabel: '已发布' },
  rejected: { status: -1, statusLabel: '已拒稿' },
  cancelled: { status: -2, statusLabel: '已取消' },
  refunded: { status: -2, statusLabel: '已退款' },
}

/**
 * `itemReply` looks up every delivery state here, so a new state needs a label as well.
 */
const DELIVERY_LABELS = {
  queued: '等待投递',
  retry: '等待重新投递',
  unknown: '投递结果待核对',
  blocked: '投递受阻',
  accepted: '供应商已受理',
  published: '已发布',
  rejected: '已拒稿',
  withdrawn: '已撤稿',
  refund_requested: '退款申请中',
  refund_refused: '退款被拒',
}

/**
 * 2350 becomes "23.50".
 */
export function amountText(cents: number): string {
  return (cents / 100).toFixed(2)
}

/** What the user pays for the medium, or for one of its placements. */
export function priceOf(medium: Medium, offer: { purchaseCents: number } = medium): number {
  // A medium has `purchaseCents` of its own and so can stand in for a placement. With a markup of
  // 350, a purchase price of 2000 sells at 2350.
  return offer.purchaseCents + medium.markupCents
}

/** A medium as users see it: without what the platform pays. */
export function mediumReply(medium: Medium, cents = priceOf(medium)) {
  // The fields are picked by name and not spread, since a spread would also send `purchaseCents`
  // and `markupCents` to users. Each placement below likewise shows only its selling price.
  const { id, category, name, platform, area, enabled, version, remark, verification } = medium
  const placements = medium.placements.map((placement) => ({
    key: placement.key,
    label: PLACEMENT_LABELS[placement.key],
    amount: amountText(priceOf(medium, placement)),
    cost: priceOf(medium, placement) / 100,
  }))
  return {
    id,
    category,
    name,
    platform,
    area,
    amount: amountText(cents),
    cost: cents / 100,
    enabled,
    version,
    remark,
    caseLink: medium.caseLink,
    entranceLink: medium.entranceLink,
    profile: { ...medium.profile, placements },
    verification,
    createdAt: medium.createdAt,
    updatedAt: medium.updatedAt,
  }
}

/**
 * Only for the platform, because it shows the purchase price and the markup of the medium and of
 * each placement.
 */
export function adminMediumReply(medium: Medium) {
  const prices = (offer: { purchaseCents: number }) => ({
    purchase: amountText(offer.purchaseCents),
    markup: amountText(medium.markupCents),
    amount: amountText(priceOf(medium, offer)),
  })
  return {
    ...mediumReply(medium),
    ...prices(medium),
    placementPrices: medium.placements.map((placement) => ({
      key: placement.key,
      label: PLACEMENT_LABELS[placement.key],
      ...prices(placement),
    })),
  }
}

/**
 * An order stores this result as its article, so later edits to the article don't show in orders
 * already placed.
 */
export function articleReply({ id, title, content, source, createdAt, updatedAt }: Article) {
  const type = source === 'command' ? 'command_generated' : 'article'
  return { id, title, content, type, status: 'completed', createdAt, updatedAt }
}

/**
 * The order number is filled in only once the supplier has the article: `order-1009-1` would give
 * `S-r-1009-1`. Items handled by hand have no `delivery`, and JSON then leaves the member out.
 */
export function itemReply(item: OrderItem) {
  const { id, order, category, mediaId, mediaName, placement, cents, state, delivery } = item
  return {
    id,
    orderId: order.id,
    userId: order.userId,
    category,
    mediaId,
    mediaName,
    placement,
    title: order.article.title,
    amount: amountText(cents),
    price: cents / 100,
    state,
    ...STATES[state],
    version: item.version,
    mode: 'manual',
    providerState: 'not_sent',
    resultSource: item.publishedUrl ? 'manual' : 'none',
    xwyOrderNum: hasReachedSupplier(item) ? `S-${id.slice(-8)}` : '',
    publishedUrl: item.publishedUrl,
    reason: item.reason,
    createdAt: order.createdAt,
    updatedAt: item.updatedAt,
    publishedAt: item.publishedAt,
    delivery: delivery && {
      state: delivery.state,
      label: DELIVERY_LABELS[delivery.state],
      attempts: delivery.state === 'queued' ? 0 : 1,
    },
    supplierCommands: item.commands,
  }
}

/** The rows that `page` and `limit` ask for, and what replies repeat of that. */
export function limitedPage<Row>(c: ServiceContext, all: readonly Row[]) {
  // Missing, zero or unreadable numbers fall back to page 1 and 20 rows, and a limit of 500 is cut
  // to 100. Page 3 with 20 rows takes indexes 40 to 59, and a page past the end is empty.
  const page = Math.max(1, Number(c.req.query('page')) || 1)
  const limit = Math.min(100, Math.max(1, Number(c.req.query('limit')) || 20))
  const rows = all.slice((page - 1) * limit, page * limit)
  return { rows, paging: { page, limit, total: all.length, mode: 'manual' } }
}

/** Whether one of the texts holds what was searched for. Nothing searched for matches all. */
export function holds(wanted: string | undefined, ...texts: string[]): boolean {
  // Every string includes the empty string, so a search of nothing but spaces matches everything
  // as well.
  const lowered = (wanted ?? '').trim().toLowerCase()
  return texts.some((text) => text.toLowerCase().includes(lowered))
}
