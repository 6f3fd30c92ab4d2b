import type { Store } from './store.ts'

/** Credit pays for generated content, media balance for placements. They are never exchanged. */
export type Asset = 'credit' | 'media'

/** Money is counted in cents, so that no sum is ever rounded. */
export interface Wallet {
  balanceCents: number
  heldCents: number
  /** Grows with every change, so that a client can tell an older reply from a newer one. */
  version: number
}

export function walletKey(accountId: string, asset: Asset): string {
  return `${accountId}/${asset}`
}

export function balanceOf(store: Store, accountId: string, asset: Asset): number {
  return (store.wallets.get(walletKey(accountId, asset))?.balanceCents ?? 0) / 100
}
