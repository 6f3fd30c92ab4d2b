/*
 * Moves credits and media balance and reads balances, transactions, costs and expiry options.
 * `accountFundsOperation` serves all listed actions from one request object: the action picks the
 * address, the name of the target field and whether days are sent, and the request id becomes the
 * idempotency key. `recharge`, `deduct` and `mediaTransfer` are narrower ways to three of the same
 * addresses, with a number as amount where `FundsRequest` has text.
 */
import type { WalletAsset } from '../../session/wallet-refresh.ts'
import { call, write } from '../call.ts'

/**
 * `FundsAction` is derived from this list, so a new entry won't compile until `ADDRESSES` has an
 * address for it.
 */
export const FUNDS_ACTIONS = [
  'recharge',
  'deduct',
  'media-grant',
  'media-deduct',
  'media-transfer',
] as const
export type FundsAction = (typeof FUNDS_ACTIONS)[number]

/** One movement of money. Sending it again under the same id never moves it twice. */
export interface FundsRequest {
  readonly requestId: string
  readonly action: FundsAction
  readonly targetId: string
  /** Plain decimal text. */
  readonly amount: string
  readonly reason: string
  /** Makes the account end so many days from now; without it the expiry stays. */
  readonly expiryDays?: number
}

const ADDRESSES: Readonly<Record<FundsAction, string>> = {
  recharge: '/credits/recharge',
  deduct: '/credits/deduct',
  'media-grant': '/media-balance/grant',
  'media-deduct': '/media-balance/deduct',
  'media-transfer': '/media-balance/transfer',
}

export const funds = {
  // Any asset other than `credit` reads the media balance.
  accountFundsBalance: (asset: WalletAsset, signal?: AbortSignal) =>
    call('GET', asset === 'credit' ? '/credits/balance' : '/media-balance/balance', { signal }),

  accountFundsOperation: (request: FundsRequest, signal?: AbortSignal) => {
    const { requestId, action, targetId, amount, reason, expiryDays } = request
    // `expiryDays` is sent for a recharge alone: 30 with `recharge` stays 30, while 30 with
    // `deduct` gives false and then undefined, which JSON leaves out. Zero days are left out too.
    return write('POST', ADDRESSES[action], {
      body: {
        [action === 'media-transfer' ? 'toUserId' : 'userId']: targetId,
        amount,
        reason,
        expiryDays: (action === 'recharge' && expiryDays) || undefined,
      },
      idempotencyKey: requestId,
      signal,
    })
  },

  creditsBalance: (signal?: AbortSignal) => call('GET', '/credits/balance', { signal }),

  // With no arguments this asks for `page=1&pageSize=20`; the undefined `userId` adds no pair.
  creditsTransactions: (
    { page = 1, pageSize = 20, userId }: { page?: number; pageSize?: number; userId?: string } = {},
    signal?: AbortSignal,
  ) => call('GET', '/credits/transactions', { query: { page, pageSize, userId }, signal }),

  creditCosts: (signal?: AbortSignal) => call('GET', '/credits/costs', { signal }),

  saveCreditCosts: (costs: object) => write('PUT', '/credits/costs', { body: costs }),

  expiryOptions: (signal?: AbortSignal) => call('GET', '/credits/expiry-options', { signal }),

  recharge: (userId: string, amount: number, idempotencyKey: string, expiryDays?: number) =>
    write('POST', '/credits/recharge', { body: { userId, amount, expiryDays }, idempotencyKey }),

  deduct: (userId: string, amount: number, idempotencyKey: string, reason?: string) =>
    write('POST', '/credits/deduct', { body: { userId, amount, reason }, idempotencyKey }),

  mediaTransfer: (toUserId: string, amount: number, idempotencyKey: string) =>
    write('POST', '/media-balance/transfer', { body: { toUserId, amount }, idempotencyKey }),
}
