import { isAccountId } from '#bridge/identifiers.ts'
import { PLATFORM_KEYS, type PlatformKey } from '#bridge/platforms.ts'
import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'

/** What the service knows of an account on a platform. Its login never leaves the computer. */
export interface PlatformAccount {
  id: string
  ownerId: string
  /** The computer on which it was bound. */
  deviceId?: string
  platformKey: PlatformKey
  /** Chosen by the client that bound it. */
  accountId: string
  accountName: string
  status: 'active' | 'expired' | 'unbound'
  boundAt: string
  updatedAt: string
  lastPublished: string
  publishQuotaUsed: number
  publishQuotaTotal: number
  qualificationState: 'clear' | 'blocked' | 'unknown'
  qualificationCode: string
  qualificationAt: string
}

const isPlatformKey = oneOf(PLATFORM_KEYS)
const isQualificationCode = oneOf([
  'SH_REALNAME_REQUIRED',
  'SH_ACCOUNT_REVIEW_REQUIRED',
  'NE_ACCOUNT_SETUP_REQUIRED',
])

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const ownAccounts = (c: ServiceContext) => {
    const owner = caller(c, 'client')
    return [...store.platformAccounts.values()].filter(({ ownerId }) => ownerId === owner.id)
  }
  const named = (c: ServiceContext, id: string) =>
    found(ownAccounts(c).find((account) => account.id === id))

  const bind = (c: ServiceContext, platformKey: PlatformKey, metadata: Metadata) => {
    const time = store.now().toISOString()
    const account: PlatformAccount = {
      id: crypto.randomUUID(),
      ownerId: caller(c).id,
      deviceId: callerSession(c).deviceId,
      platformKey,
      ...metadata,
      status: 'active',
      boundAt: time,
      updatedAt: time,
      lastPublished: '',
      publishQuotaUsed: 0,
      publishQuotaTotal: 10,
      qualificationState: 'unknown',
      qualificationCode: '',
      qualificationAt: '',
    }
    store.platformAccounts.set(account.id, account)
    return account
  }
  const change = (account: PlatformAccount, changes: Partial<PlatformAccount>) =>
    Object.assign(account, changes, { updatedAt: store.now().toISOString() })

  app.get('/platform-accounts', (c) => c.json(ownAccounts(c).map(row)))

  app.post('/platform-accounts/:platformKey/bind', async (c) => {
    const limit = caller(c, 'client').platformAccountLimit ?? 1
    const { deviceId } = callerSession(c)
    const platformKey = c.req.param('platformKey')
    if (!isPlatformKey(platformKey)) throw new Refusal(400, '不支持的平台')
    const metadata = await readMetadata(c)
    const accounts = ownAccounts(c)

    const known = accounts.find(({ accountId }) => accountId === metadata.accountId)
    if (known?.status === 'unbound') throw unbound()
    if (known && known.platformKey !== platformKey) throw changed()
    // A client that never saw the reply binds the same account again.
    if (known) return c.json(row(change(known, { ...metadata, status: 'active' })))

    const onThisComputer = accounts.filter(
      (account) =>
        account.platformKey === platformKey &&
        account.status !== 'unbound' &&
        account.deviceId === deviceId,
    )
    if (onThisComputer.length >= limit) {
      throw new Refusal(409, '该平台账号已达上限', 'PLATFORM_ACCOUNT_LIMIT_REACHED')
    }
    return c.json(row(bind(c, platformKey, metadata)), 201)
  })

  app.post('/platform-accounts/:id/refresh', async (c) => {
    const account = named(c, c.req.param('id'))
    const metadata = await readMetadata(c)
    if (account.status === 'unbound') throw unbound()
    if (account.accountId !== metadata.accountId) throw changed()
    return c.json(row(change(account, { ...metadata, status: 'active' })))
  })

  app.post('/platform-accounts/:id/replace', async (c) => {
    const replaced = named(c, c.req.param('id'))
    const metadata = await readMetadata(c)
    const known = ownAccounts(c).find(({ accountId }) => accountId === metadata.accountId)
    // Here too the first reply may have been lost.
    if (known?.status === 'active' && replaced.status === 'unbound') return c.json(row(known))
    if (replaced.status === 'unbound') throw unbound()
    if (known) throw changed()
    change(replaced, { status: 'unbound' })
    return c.json(row(bind(c, replaced.platformKey, metadata)), 201)
  })

  app.post('/platform-accounts/:id/unbind', (c) =>
    c.json(row(change(named(c, c.req.param('id')), { status: 'unbound' }))),
  )

  app.post('/platform-accounts/:id/expire', (c) => {
    const account = named(c, c.req.param('id'))
    if (account.status === 'unbound') throw unbound()
    return c.json(row(change(account, { status: 'expired' })))
  })

  app.post('/platform-accounts/:id/qualification-probe', async (c) => {
    const account = named(c, c.req.param('id'))
    const { code, observedAt } = await readBody(c)
    if (!isQualificationCode(code) || !isText(observedAt, 1, 40)) {
      throw new Refusal(400, '资格检测结果无效')
    }
    change(account, {
      qualificationState: 'blocked',
      qualificationCode: code,
      qualificationAt: observedAt,
    })
    return c.json({ qualificationAt: observedAt })
  })

  return app
}

type Metadata = Pick<PlatformAccount, 'accountId' | 'accountName'>

async function readMetadata(c: ServiceContext): Promise<Metadata> {
  const { accountId, accountName, authType } = await readBody(c)
  if (!isAccountId(accountId) || !isText(accountName, 1, 100) || authType !== 'cookie') {
    throw new Refusal(400, '请填写有效的平台账号标识和名称')
  }
  return { accountId, accountName }
}

function row({ ownerId: _owner, deviceId: _device, ...account }: PlatformAccount) {
  return { ...account, authType: 'cookie', bound: account.status === 'active' }
}

function unbound(): Refusal {
  return new Refusal(409, '该账号已解绑', 'ACCOUNT_UNBOUND')
}

function changed(): Refusal {
  return new Refusal(409, '账号状态已变化，请刷新后重试', 'ACCOUNT_CHANGED')
}
