import { isText, isWhole } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { DAY_MS } from '../../support/durations.ts'
import { hasExpired, manages, setExpiry, type Account } from '../accounts/accounts.ts'
import { describeWrite } from '../settings/write-log.ts'
import {
  forbidden,
  found,
  pageOf,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { moveMoney, readAmount, walletKey, type Asset, type LedgerEntry } from './money.ts'
import { caller, endSessions } from '../../sessions.ts'
import type { Store } from '../../store.ts'

const UNITS = { credit: '算力', media: '元媒体余额' }

const EXPIRY_OPTIONS = [
  { label: '30天', days: 30 },
  { label: '90天', days: 90 },
  { label: '一年', days: 365 },
]

/** Grants make money, deductions take it away, transfers take it from the operator's wallet. */
type Kind = 'grant' | 'deduct' | 'transfer'

interface Operation {
  path: string
  asset: Asset
  /** None when the account may not do it. */
  kind: (operator: Account) => Kind | undefined
}

const byPlatform =
  (kind: Kind) =>
  ({ role }: Account) =>
    role === 'platform' ? kind : undefined

const OPERATIONS: Operation[] = [
  {
    path: '/credits/recharge',
    asset: 'credit',
    kind: ({ role }) => (role === 'platform' ? 'grant' : 'transfer'),
  },
  {
    path: '/credits/deduct',
    asset: 'credit',
    kind: ({ role, independentModel }) =>
      role !== 'partner' || independentModel ? 'deduct' : undefined,
  },
  { path: '/media-balance/grant', asset: 'media', kind: byPlatform('grant') },
  { path: '/media-balance/deduct', asset: 'media', kind: byPlatform('deduct') },
  {
    path: '/media-balance/transfer',
    asset: 'media',
    kind: ({ officialMediaEnabled }) => (officialMediaEnabled === false ? undefined : 'transfer'),
  },
]

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const snapshot = (userId: string, asset: Asset) => {
    const wallet = store.wallets.get(walletKey(userId, asset))
    return {
      userId,
      asset,
      balance: (wallet?.balanceCents ?? 0) / 100,
      heldBalance: (wallet?.heldCents ?? 0) / 100,
      version: String(wallet?.version ?? 0),
    }
  }

  app.get('/credits/balance', (c) => c.json(snapshot(caller(c).id, 'credit')))
  app.get('/media-balance/balance', (c) => c.json(snapshot(caller(c).id, 'media')))
  app.get('/credits/expiry-options', (c) => {
    caller(c)
    return c.json(EXPIRY_OPTIONS)
  })

  const ledgerPage = (c: ServiceContext, wanted: Asset) => {
    const viewer = caller(c)
    const { id } = found(
      store.accounts.get(c.req.query('userId') ?? viewer.id),
      (account) => account === viewer || manages(viewer, account),
    )
    const entries = store.ledger.filter(
      ({ accountId, asset }) => accountId === id && asset === wanted,
    )
    const { items, total } = pageOf(c, entries.toReversed())
    const [page, pageSize] = [Number(c.req.query('page')), Number(c.req.query('pageSize'))]
    return c.json({ items: items.map(ledgerRow), total, page, pageSize })
  }
  app.get('/credits/transactions', (c) => ledgerPage(c, 'credit'))
  app.get('/media-balance/transactions', (c) => ledgerPage(c, 'media'))

  for (const { path, asset, kind: kindFor } of OPERATIONS) {
    app.post(path, async (c) => {
      const operator = caller(c, 'platform', 'agent', 'partner')
      const kind = kindFor(operator)
      if (!kind) throw forbidden()
      const { userId, toUserId, amount, reason = '', expiryDays = 0 } = await readBody(c)
      const cents = readAmount(amount)
      if (!isText(reason, 0, 200)) throw new Refusal(400, '操作原因不能超过 200 字')
      if (!isWhole(expiryDays, 0, 36_500)) throw new Refusal(400, '有效期天数无效')
      const target = found(
        store.accounts.get(String(toUserId ?? userId)),
        (account) =>
          manages(operator, account) || (operator.role === 'platform' && kind !== 'transfer'),
      )
      const isUsable = expiryDays > 0 || !hasExpired(store, target)
      if (kind === 'transfer' && (target.status !== 'active' || !isUsable)) {
        throw new Refusal(409, '目标账号已停用或到期，请先恢复账号')
      }

      const operationId = crypto.randomUUID()
      const move = (accountId: string, signed: number, why = reason) =>
        moveMoney(store, accountId, asset, { type: kind, reason: why, cents: signed, operationId })
      // The side that can be refused comes first.
      if (kind === 'transfer') move(operator.id, -cents, reason || `划转给 ${target.username}`)
      move(target.id, kind === 'deduct' ? -cents : cents)
      if (expiryDays > 0) {
        setExpiry(
          store,
          target,
          new Date(store.now().getTime() + expiryDays * DAY_MS).toISOString(),
        )
        endSessions(store, target)
      }
      const detail = `${target.username}：${(cents / 100).toFixed(2)} ${UNITS[asset]}`
      describeWrite(c, { category: 'balances', action: kind, detail })
      const touched = kind === 'transfer' ? [target, operator] : [target]
      return c.json({
        ok: true,
        operationId,
        kind,
        asset,
        amount: cents / 100,
        wallets: touched.map(({ id }) => snapshot(id, asset)),
      })
    })
  }

  return app
}

function ledgerRow({ id, type, reason, cents, heldCents = 0, wallet, ...entry }: LedgerEntry) {
  return {
    id,
    type,
    reason,
    amount: (cents + heldCents) / 100,
    balance: wallet.balanceCents / 100,
    createdAt: entry.createdAt,
    deltaAvailable: cents / 100,
    deltaHeld: heldCents / 100,
    heldBalance: wallet.heldCents / 100,
    operationId: entry.operationId,
    version: String(wallet.version),
  }
}
