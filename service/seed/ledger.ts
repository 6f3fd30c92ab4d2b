import { moveMoney, walletKey } from '../families/funds/money.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { minutesAgo } from './time.ts'

/** Oldest first, in credits: what came to the balance, and to what is held back. */
const MOVEMENTS: [minutes: number, type: string, reason: string, credits: number, held?: number][] =
  [
    [60_480, 'transfer', '开户分配', 3_000],
    [50_400, 'debit', '文章生成 14 篇', -140],
    [43_200, 'debit', '监控提问词 12 个', -36],
    [34_560, 'reserve', '图文作品生成', -7, 7],
    [34_558, 'release', '图文作品生成', 7, -7],
    [7_200, 'debit', '保存知识条目', -2],
    [1_500, 'transfer', '杭州渠道合伙人划转', 500],
    [1_440, 'reserve', '图文作品生成', -14, 14],
    [1_438, 'capture', '图文作品生成', 0, -14],
    [42, 'reserve', '文章生成', -10, 10],
    [41, 'capture', '文章生成', 0, -10],
    [25, 'reserve', '监控提问词', -30, 30],
  ]

/** How the brand's wallet came to hold what it does. */
export function seedLedger(store: Store): void {
  const key = walletKey(DEMO_IDS.user, 'credit')
  const wallet = store.wallets.get(key)
  if (!wallet) return
  const total = (place: 3 | 4) =>
    MOVEMENTS.reduce((sum, movement) => sum + (movement[place] ?? 0) * 100, 0)
  store.wallets.set(key, {
    balanceCents: wallet.balanceCents - total(3),
    heldCents: wallet.heldCents - total(4),
    version: 0,
  })
  for (const [minutes, type, reason, credits, held = 0] of MOVEMENTS) {
    moveMoney(store, DEMO_IDS.user, 'credit', {
      type,
      reason,
      cents: credits * 100,
      heldCents: held * 100,
      createdAt: minutesAgo(store, minutes),
    })
  }
}
