import { Refusal } from '../../http.ts'
import type { Store } from '../../store.ts'

/** Credit pays for generated content, media balance for placements. They are never exchanged. */
export type Asset = 'credit' | 'media'

/** Money is counted in cents, so that no sum is ever rounded. */
export interface Wallet {
  balanceCents: number
  heldCents: number
  /** Grows with every change, so that a client can tell an older reply from a newer one. */
  version: number
}

/** One movement of money, with the wallet as it left it. */
export interface LedgerEntry extends Movement {
  id: string
  accountId: string
  asset: Asset
  wallet: Wallet
  createdAt: string
}

interface Movement {
  type: string
  reason: string
  /** What it adds to the balance, and to what is held back for work that still runs. */
  cents: number
  heldCents?: number
  /** The same for all movements of one operation. */
  operationId?: string
  /** Now, unless it happened earlier. */
  createdAt?: string
}

const EMPTY: Wallet = { balanceCents: 0, heldCents: 0, version: 0 }

export function walletKey(accountId: string, asset: Asset): string {
  return `${accountId}/${asset}`
}

export function balanceOf(store: Store, accountId: string, asset: Asset): number {
  return (store.wallets.get(walletKey(accountId, asset))?.balanceCents ?? 0) / 100
}

/** Every change of a wallet goes through here. One that it can't cover is refused. */
export function moveMoney(
  store: Store,
  accountId: string,
  asset: Asset,
  movement: Movement,
): LedgerEntry {
  const key = walletKey(accountId, asset)
  const { balanceCents, heldCents, version } = store.wallets.get(key) ?? EMPTY
  const wallet = {
    balanceCents: balanceCents + movement.cents,
    heldCents: heldCents + (movement.heldCents ?? 0),
    version: version + 1,
  }
  if (wallet.balanceCents < 0) {
    const name = asset === 'credit' ? '算力' : '媒体余额'
    throw new Refusal(402, `可用${name}不足，请先充值`, 'INSUFFICIENT_BALANCE')
  }
  store.wallets.set(key, wallet)
  const entry = {
    id: crypto.randomUUID(),
    accountId,
    asset,
    wallet,
    createdAt: store.now().toISOString(),
    ...movement,
  }
  store.ledger.push(entry)
  return entry
}

/** The cents of a decimal amount, sent as a text or a number. */
export function readAmount(value: unknown): number {
  const amount = typeof value === 'number' ? String(value) : value
  if (typeof amount !== 'string' || !/^(?:0|[1-9]\d{0,9})(?:\.\d{1,2})?$/u.test(amount)) {
    throw new Refusal(400, '金额须为普通十进制数字，最多保留两位小数')
  }
  const cents = Math.round(Number(amount) * 100)
  if (cents === 0) throw new Refusal(400, '金额须大于 0')
  return cents
}
