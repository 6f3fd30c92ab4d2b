import {
  areDistinct,
  hasControlCharacter,
  MEDIA_INVALID,
  normalizeMediaLink,
  readCount,
  readKey,
  readList,
  readMoney,
  readName,
  readText,
  sumAmounts,
} from '../../../contracts/official-media/fields.ts'
import {
  checkMediaCategory,
  ITEM_ACTION_LABELS,
  MAX_ORDER_MEDIA,
  PLACEMENT_LABELS,
  SUPPLIER_COMMAND_LABELS,
  type ItemAction,
  type MediaCategory,
  type PlacementKey,
  type SupplierCommandAction,
} from '../../../contracts/official-media/labels.ts'
import type { MediaOrderItem } from '../../../contracts/official-media/orders.ts'
import type { MediaQuote } from '../../../contracts/official-media/quote.ts'
import { ensure, requireObject } from '../../../contracts/readers.ts'
import { checkRequestId, newRequestId } from '../../../domain/request-id.ts'
import {
  allowedItemActions,
  allowedSupplierCommands,
  supplierCommandBlock,
  type Actor,
} from './write-rules.ts'

/**
 * A write as the user confirmed it, with the id under which it may be sent any number of times.
 * Besides what is sent it holds what the receipt must show.
 */
export type MediaWriteAttempt = SubmitAttempt | ActionAttempt | CommandAttempt

interface Attempt {
  actorId: string
  requestId: string
}

export interface SubmitAttempt extends Attempt {
  kind: 'submit'
  quoteId: string
  category: MediaCategory
  contentId: string
  total: string
  media: { id: string; amount: string; placement?: PlacementKey }[]
  remark: string
  sourceUrl?: string
}

interface ItemAttempt extends Attempt {
  itemId: string
  orderId: string
  ownerId: string
  amount: string
}

export interface ActionAttempt extends ItemAttempt {
  kind: 'action'
  body: {
    action: ItemAction
    expectedVersion: number
    reason: string
    publishedUrl?: string
    supplierNotAcceptedConfirmed?: true
  }
}

export interface CommandAttempt extends ItemAttempt {
  kind: 'supplier_command'
  body: { action: SupplierCommandAction; expectedVersion: number; reason: string }
}

const BAD_REASON = '请填写 1 至 200 字原因，不能包含控制字符'
const DAMAGED = 'not an attempt'

export function buildSubmitAttempt(
  actorId: string,
  quote: MediaQuote,
  { remark, sourceUrl }: { remark: string; sourceUrl: string },
  now = Date.now(),
): SubmitAttempt {
  ensure(Date.parse(quote.expiresAt) > now, '报价已过期，请重新获取报价')
  ensure(
    remark.length <= 1000 && !hasControlCharacter(remark),
    '投稿备注不能超过 1000 字或包含控制字符',
  )
  return {
    kind: 'submit',
    actorId,
    requestId: newRequestId(),
    quoteId: quote.id,
    category: quote.category,
    contentId: quote.article.id,
    total: quote.total,
    media: quote.media.map(({ id, amount, placement }) => ({
      id,
      amount,
      placement: placement?.key,
    })),
    remark: remark.trim(),
    sourceUrl: normalizeMediaLink(sourceUrl) || undefined,
  }
}

export function buildItemActionAttempt(
  actor: Actor,
  item: MediaOrderItem,
  action: ItemAction,
  typed: { reason: string; publishedUrl?: string; supplierNotAccepted?: boolean },
): ActionAttempt {
  const { publishedUrl = '', supplierNotAccepted = false } = typed
  const reason = typed.reason.trim()
  ensure(allowedItemActions(item, actor).includes(action), '当前状态或权限不允许此操作，请刷新订单')
  ensure(reason !== '' && reason.length <= 200 && !hasControlCharacter(typed.reason), BAD_REASON)
  ensure(
    !supplierNotAccepted || (actor.admin && action === 'reject'),
    '供应商核对确认仅允许平台拒绝并释放额度',
  )
  return {
    kind: 'action',
    ...attemptOn(item, actor),
    body: {
      action,
      expectedVersion: item.version,
      reason,
      ...(action === 'complete' && { publishedUrl: normalizeMediaLink(publishedUrl, true) }),
      ...(supplierNotAccepted && { supplierNotAcceptedConfirmed: true }),
    },
  }
}

export function buildSupplierCommandAttempt(
  actor: Actor,
  item: MediaOrderItem,
  action: SupplierCommandAction,
  typedReason: string,
): CommandAttempt {
  ensure(
    allowedSupplierCommands(item, actor).includes(action),
    '当前状态或权限不允许提交该供应商指令',
  )
  const block = supplierCommandBlock(item, action)
  ensure(block === '', `当前暂不可提交：${block}`)
  const reason = typedReason.trim()
  const fits = reason.length <= 200 && !hasControlCharacter(reason)
  if (action === 'urge') ensure(fits, '说明不能超过 200 字或包含控制字符')
  else ensure(fits && reason !== '', BAD_REASON)
  return {
    kind: 'supplier_command',
    ...attemptOn(item, actor),
    body: { action, expectedVersion: item.version, reason },
  }
}

/** Bodies come back with their members in the order in which they were first sent. */
export function parseStoredAttempt(value: unknown, actorId: string): MediaWriteAttempt {
  const stored = requireObject(value, MEDIA_INVALID)
  ensure(stored.actorId === actorId, DAMAGED)
  const attempt = { actorId, requestId: checkRequestId(stored.requestId) }
  if (stored.kind === 'submit') return { kind: 'submit', ...attempt, ...readSubmission(stored) }

  const item = {
    ...attempt,
    itemId: readName(stored.itemId),
    orderId: readName(stored.orderId),
    ownerId: readName(stored.ownerId),
    amount: readMoney(stored.amount),
  }
  const body = requireObject(stored.body, MEDIA_INVALID)
  if (stored.kind === 'action') return { kind: 'action', ...item, body: readActionBody(body) }
  ensure(stored.kind === 'supplier_command', DAMAGED)
  return { kind: 'supplier_command', ...item, body: readCommandBody(body) }
}

function attemptOn(item: MediaOrderItem, actor: Actor): ItemAttempt {
  return {
    actorId: actor.userId,
    requestId: newRequestId(),
    itemId: item.id,
    orderId: item.orderId,
    ownerId: item.userId,
    amount: item.amount,
  }
}

function readSubmission(stored: Record<string, unknown>) {
  const { sourceUrl = '' } = stored
  const total = readMoney(stored.total)
  const media = readList(stored.media, DAMAGED, MAX_ORDER_MEDIA).map((entry) => {
    const { id, amount, placement } = requireObject(entry, MEDIA_INVALID)
    return {
      id: readName(id),
      amount: readMoney(amount),
      placement:
        placement === undefined ? undefined : readKey(placement, PLACEMENT_LABELS, DAMAGED),
    }
  })
  ensure(areDistinct(media.map(({ id }) => id)) && sumAmounts(media) === total, DAMAGED)
  return {
    quoteId: readName(stored.quoteId),
    category: checkMediaCategory(stored.category),
    contentId: readName(stored.contentId, 200),
    total,
    media,
    remark: readText(stored.remark, 1000),
    sourceUrl: normalizeMediaLink(readText(sourceUrl, 2048)) || undefined,
  }
}

function readActionBody(body: Record<string, unknown>): ActionAttempt['body'] {
  const action = readKey(body.action, ITEM_ACTION_LABELS, DAMAGED)
  const confirmed = body.supplierNotAcceptedConfirmed
  ensure(confirmed === undefined || (confirmed === true && action === 'reject'), DAMAGED)
  return {
    action,
    expectedVersion: readCount(body.expectedVersion, 1),
    reason: readName(body.reason, 200),
    ...(action === 'complete' && {
      publishedUrl: normalizeMediaLink(readText(body.publishedUrl, 2048), true),
    }),
    ...(confirmed && { supplierNotAcceptedConfirmed: true }),
  }
}

function readCommandBody(body: Record<string, unknown>): CommandAttempt['body'] {
  const action = readKey(body.action, SUPPLIER_COMMAND_LABELS, DAMAGED)
  return {
    action,
    expectedVersion: readCount(body.expectedVersion, 1),
    reason: action === 'urge' ? readText(body.reason, 200) : readName(body.reason, 200),
  }
}
