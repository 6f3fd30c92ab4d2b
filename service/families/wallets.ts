/*
 * Answers two balance requests, for credit and for media, with a snapshot of the caller's own
 * wallet of that kind.
 */
import { Hono } from 'hono'
import type { ServiceEnv } from '../http.ts'
import { balanceOf, walletKey, type Asset } from '../money.ts'
import { caller } from '../sessions.ts'
import type { Store } from '../store.ts'

function snapshot(store: Store, userId: string, asset: Asset) {
  // There may be no wallet yet; then the held amount is 0 and the version "0". A heldCents of 250
  // is reported as 2.5.
  const wallet = store.wallets.get(walletKey(userId, asset))
  return {
    userId,
    asset,
    balance: balanceOf(store, userId, asset),
    heldBalance: (wallet?.heldCents ?? 0) / 100,
    version: String(wallet?.version ?? 0),
  }
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  app.get('/credits/balance', (c) => c.json(snapshot(store, caller(c).id, 'credit')))
  app.get('/media-balance/balance', (c) => c.json(snapshot(store, caller(c).id, 'media')))
  return app
}
