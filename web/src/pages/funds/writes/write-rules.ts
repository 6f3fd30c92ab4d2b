import type {
  ItemAction,
  MediaItemState,
  SupplierCommandAction,
} from '../../../contracts/official-media/labels.ts'
import {
  MAX_COMMAND_ATTEMPTS,
  type MediaOrderItem,
} from '../../../contracts/official-media/orders.ts'
import { HOUR_MS } from '../../../domain/time/durations.ts'

/** Who looks at an order: `admin` in the platform's fulfilment view, and only there. */
export interface Actor {
  userId: string
  admin: boolean
}

const URGE_PAUSE_MS = 4 * HOUR_MS

const ADMIN_ACTIONS: Partial<Record<MediaItemState, ItemAction[]>> = {
  pending_review: ['start', 'reject', 'cancel'],
  processing: ['complete', 'reject'],
  published: ['refund'],
}

export function allowedItemActions(item: MediaOrderItem, { admin, userId }: Actor): ItemAction[] {
  if (admin) return ADMIN_ACTIONS[item.state] ?? []
  return item.userId === userId && item.state === 'pending_review' ? ['cancel'] : []
}

export function allowedSupplierCommands(
  item: MediaOrderItem,
  { admin, userId }: Actor,
): SupplierCommandAction[] {
  if (!admin && item.userId !== userId) return []
  if (['rejected', 'cancelled', 'refunded'].includes(item.state)) return []
  const delivery = item.delivery?.state
  if (delivery === 'accepted') return admin ? ['urge', 'withdraw', 'refund'] : ['urge', 'withdraw']
  return admin && (delivery === 'published' || delivery === 'refund_refused') ? ['refund'] : []
}

/** Why an allowed command can't be sent now; else empty. */
export function supplierCommandBlock(
  item: MediaOrderItem,
  action: SupplierCommandAction,
  now = Date.now(),
): string {
  const earlier = item.supplierCommands.find((command) => command.action === action)
  if (!earlier) return ''
  if (earlier.state === 'pending' || earlier.state === 'unknown') return '处理中'
  if (earlier.attempts >= MAX_COMMAND_ATTEMPTS) return '已达2次上限'
  if (action === 'withdraw' && earlier.state === 'accepted') return '已受理撤稿'
  const sinceMs = now - Date.parse(earlier.updatedAt)
  return action === 'urge' && sinceMs >= 0 && sinceMs < URGE_PAUSE_MS ? '4小时冷却中' : ''
}
