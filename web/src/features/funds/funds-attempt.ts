import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { FUNDS_ACTIONS, type FundsAction, type FundsRequest } from '../../api/calls/funds.ts'
import {
  ensure,
  isNumber,
  optional,
  pick,
  text,
  whole,
  type Shape,
} from '../../contracts/readers.ts'
import { CONTROL_OR_DELETE } from '../../contracts/text-rules.ts'
import { ROLES, type Role, type UserRecord } from '../../contracts/accounts/user-record.ts'
import { checkRequestId, newRequestId } from '../../domain/request-id.ts'
import { rolesCreatableBy } from '../../contracts/accounts/roles.ts'
import type { WalletAsset } from '../../session/wallet-refresh.ts'
import { normalizeAmount } from '../../contracts/funds/money.ts'
import { parseWalletSnapshot, type WalletSnapshot } from '../wallets/wallet-snapshot.ts'

/** A grant creates money and a deduct removes it; a transfer takes it from the actor's own wallet. */
type FundsKind = 'grant' | 'deduct' | 'transfer'

interface FundsOperation {
  asset: WalletAsset
  kind: FundsKind
  label: string
}

const OPERATIONS: Readonly<Record<FundsAction, FundsOperation>> = {
  recharge: { asset: 'credit', kind: 'grant', label: '充值算力' },
  deduct: { asset: 'credit', kind: 'deduct', label: '扣减算力' },
  'media-grant': { asset: 'media', kind: 'grant', label: '媒体额度入账' },
  'media-deduct': { asset: 'media', kind: 'deduct', label: '扣减媒体额度' },
  'media-transfer': { asset: 'media', kind: 'transfer', label: '转出媒体余额' },
}
/** Agents and partners can only share out what they have. */
const ALLOCATION: FundsOperation = { asset: 'credit', kind: 'transfer', label: '分配算力' }

function findOperation(action: FundsAction, actorRole: Role): FundsOperation {
  return action === 'recharge' && actorRole !== 'platform' ? ALLOCATION : OPERATIONS[action]
}

export function fundsActionLabel(action: FundsAction, actorRole: Role): string {
  return findOperation(action, actorRole).label
}

/** What an account may do with the wallets of another one, or with its own. */
export function allowedFundsActions(actor: UserRecord, target: UserRecord): FundsAction[] {
  if (!owns(actor, target) || !rolesCreatableBy(actor.role).includes(target.role)) return []
  const isOwnWallet = actor.id === target.id
  if (actor.role === 'platform') {
    return FUNDS_ACTIONS.filter((action) => action !== 'media-transfer' || !isOwnWallet)
  }
  return isOwnWallet ? [] : ['recharge', 'media-transfer']
}

function owns({ id, role }: UserRecord, target: UserRecord): boolean {
  return (
    role === 'platform' ||
    (role === 'agent' && target.agentId === id) ||
    (role === 'partner' && target.partnerId === id)
  )
}

/** A movement of money as it was confirmed. It is never changed, only sent again. */
export interface FundsAttempt extends FundsRequest {
  readonly actorId: string
  readonly targetName: string
  readonly targetRole: Role
  readonly kind: FundsKind
  readonly asset: WalletAsset
}

export interface FundsInput {
  action: FundsAction
  amount: string
  reason: string
  expiryDays?: number
}

const MAX_EXPIRY_DAYS = 36_500

export function buildFundsAttempt(
  actor: UserRecord,
  target: UserRecord,
  { action, amount, reason, expiryDays }: FundsInput,
): FundsAttempt {
  const isAllowed = allowedFundsActions(actor, target).includes(action)
  ensure(isAllowed, '当前账号不能对该目标执行此操作')
  ensure(isReason(reason), '请填写 1 至 200 字的操作原因，不能包含换行或控制字符')
  const isExpiry = expiryDays === undefined || isWhole(expiryDays, 0, MAX_EXPIRY_DAYS)
  ensure(isExpiry, '有效期天数须为 0 至 36500 的整数')

  const { kind, asset } = findOperation(action, actor.role)
  return Object.freeze({
    requestId: newRequestId(),
    actorId: actor.id,
    targetId: target.id,
    targetName: target.username,
    targetRole: target.role,
    action,
    kind,
    asset,
    amount: normalizeAmount(amount),
    reason: reason.trim(),
    ...(action === 'recharge' && expiryDays ? { expiryDays } : {}),
  })
}

function isReason(reason: string): boolean {
  const { length } = reason.trim()
  return length >= 1 && length <= 200 && !CONTROL_OR_DELETE.test(reason)
}

const STORED_INVALID = '暂存的资金操作无效'

const STORED = {
  requestId: text(1),
  actorId: text(1),
  targetId: text(1),
  targetName: text(1),
  targetRole: oneOf(ROLES),
  action: oneOf(FUNDS_ACTIONS),
  kind: oneOf(['grant', 'deduct', 'transfer']),
  asset: oneOf(['credit', 'media']),
  amount: text(1),
  reason: text(1),
  expiryDays: optional(whole(1, MAX_EXPIRY_DAYS)),
}

/** Reads an attempt back from storage. Whatever it says is sent again, so nothing may be off. */
export function parseFundsAttempt(value: unknown, actorId: string): FundsAttempt {
  const attempt = pick(value, STORED, STORED_INVALID)
  const { action, kind, asset } = attempt
  const isOperation = [OPERATIONS[action], findOperation(action, 'agent')].some(
    (operation) => operation.kind === kind && operation.asset === asset,
  )
  ensure(
    attempt.actorId === actorId &&
      isOperation &&
      attempt.amount === normalizeAmount(attempt.amount) &&
      isReason(attempt.reason) &&
      (attempt.expiryDays === undefined || action === 'recharge'),
    STORED_INVALID,
  )
  checkRequestId(attempt.requestId)
  return Object.freeze(attempt)
}

const RECEIPT = {
  ok: oneOf([true]),
  operationId: text(1, 128),
  kind: oneOf(['grant', 'deduct', 'transfer']),
  asset: oneOf(['credit', 'media']),
  amount: isNumber,
}

/** The service's word that the money has moved, with the wallets as they are now. */
export interface FundsReceipt extends Shape<typeof RECEIPT> {
  wallets: WalletSnapshot[]
}

const RECEIPT_UNCONFIRMED = '资金收据无法确认，请核对并重试原操作'

export function parseFundsReceipt(reply: unknown, attempt: FundsAttempt): FundsReceipt {
  const receipt = pick(reply, RECEIPT, RECEIPT_UNCONFIRMED)
  const owners =
    attempt.kind === 'transfer' ? [attempt.actorId, attempt.targetId] : [attempt.targetId]
  const wallets = isRecord(reply) && Array.isArray(reply.wallets) ? reply.wallets : []
  ensure(
    receipt.kind === attempt.kind &&
      receipt.asset === attempt.asset &&
      receipt.amount === Number(attempt.amount) &&
      wallets.length === owners.length,
    RECEIPT_UNCONFIRMED,
  )
  const snapshots = wallets.map((wallet) => parseWalletSnapshot(wallet, attempt.asset))
  ensure(
    owners.every((owner) => snapshots.some(({ userId }) => userId === owner)),
    '资金收据的账号与确认目标不一致',
  )
  return { ...receipt, wallets: snapshots }
}
