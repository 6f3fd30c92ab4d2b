import { isUuid } from '#bridge/identifiers.ts'
import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import type { Account } from './accounts.ts'
import { pageOf, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

export interface OperationLog {
  id: string
  accountId: string
  category: string
  action: string
  detail: string
  createdAt: string
}

/** Writes down what an account did. */
export function logOperation(
  store: Store,
  account: Account,
  entry: Pick<OperationLog, 'category' | 'action'> & Partial<OperationLog>,
): void {
  store.operationLogs.push({
    id: crypto.randomUUID(),
    accountId: account.id,
    detail: '',
    createdAt: store.now().toISOString(),
    ...entry,
  })
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const visibleTo = (account: Account) =>
    store.operationLogs
      .filter(({ accountId }) => account.role === 'platform' || accountId === account.id)
      .toReversed()
  const row = ({ id, accountId, category, action, detail, createdAt }: OperationLog) => ({
    id,
    category,
    action,
    username: store.accounts.get(accountId)?.username ?? '',
    ip: '127.0.0.1',
    detail,
    created_at: createdAt,
  })

  app.get('/operation-logs', (c) => {
    const { category = '', search = '' } = c.req.query()
    const rows = visibleTo(caller(c))
      .map(row)
      .filter((entry) => category === '' || entry.category === category)
      .filter((entry) => `${entry.action} ${entry.detail} ${entry.ip}`.includes(search))
    return c.json(pageOf(c, rows))
  })

  app.get('/operation-logs/stats', (c) => {
    const counts = new Map<string, number>()
    for (const { category } of visibleTo(caller(c))) {
      counts.set(category, (counts.get(category) ?? 0) + 1)
    }
    return c.json(Array.from(counts, ([category, count]) => ({ category, count })))
  })

  app.post('/operation-logs/desktop-click', async (c) => {
    const account = caller(c, 'client')
    const { label, pathname, eventId } = await readBody(c)
    if (!isText(label, 1, 200) || !isText(pathname, 1, 500) || !isUuid(eventId)) {
      throw new Refusal(400, '操作记录格式无效')
    }
    // A click that is reported again is the same click.
    if (!store.operationLogs.some(({ id }) => id === eventId)) {
      const entry = { id: eventId, category: 'desktop', action: `点击「${label}」` }
      logOperation(store, account, { ...entry, detail: `页面 ${pathname}` })
    }
    return c.json({ ok: true })
  })

  return app
}
