import { isCurrentOwner, type Owner } from './owner.ts'

export type WalletAsset = 'credit' | 'media'

declare global {
  interface WindowEventMap {
    /** Asks the wallets to read these balances again. */
    'vyr-wallet-refresh': CustomEvent<{ owner: Owner; assets: readonly WalletAsset[] }>
  }
}

export function requestWalletRefresh(
  owner: Owner,
  assets: readonly WalletAsset[] = ['credit', 'media'],
): void {
  if (!isCurrentOwner(owner)) return
  window.dispatchEvent(new CustomEvent('vyr-wallet-refresh', { detail: { owner, assets } }))
}
