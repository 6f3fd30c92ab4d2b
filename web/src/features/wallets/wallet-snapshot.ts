import { oneOf } from '#bridge/shapes.ts'
import { ensure, isNumber, matches, pick, text, type Shape } from '../../contracts/readers.ts'
import type { WalletAsset } from '../../session/wallet-refresh.ts'
import { MAX_AMOUNT_CENTS, parseAmountCents } from '../../contracts/funds/money.ts'

const WALLET = {
  userId: text(1),
  asset: oneOf(['credit', 'media']),
  balance: isNumber,
  /** Reserved for work or placements under way, and not part of `balance`. */
  heldBalance: isNumber,
  /** Grows with every change. It may be longer than a number can hold. */
  version: matches(/^\d+$/u),
}

/** One balance of an account, at one moment. */
export type WalletSnapshot = Shape<typeof WALLET>

const UNCONFIRMED = '余额响应无法确认，请重新加载'

/** With an asset or an owner given, a balance of another one is refused. */
export function parseWalletSnapshot(
  value: unknown,
  asset?: WalletAsset,
  ownerId?: string,
): WalletSnapshot {
  const wallet = pick(value, WALLET, UNCONFIRMED)
  ensure(asset === undefined || wallet.asset === asset, UNCONFIRMED)
  ensure(ownerId === undefined || wallet.userId === ownerId, UNCONFIRMED)
  const cents = parseAmountCents(wallet.balance, true) + parseAmountCents(wallet.heldBalance, true)
  ensure(cents <= MAX_AMOUNT_CENTS, '余额响应超出允许范围')
  return wallet
}
