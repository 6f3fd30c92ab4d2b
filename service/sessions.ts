import type { MiddlewareHandler } from 'hono'
import { hasExpired, type Account, type Role } from './accounts.ts'
import { randomSecret, toBase64Url, utf8 } from './bytes.ts'
import { Refusal, type ServiceContext, type ServiceEnv } from './http.ts'
import type { Store } from './store.ts'

export interface Session {
  token: string
  accountId: string
  /** The registered computer that a client account works on. */
  deviceId?: string
  /** Who acts as the account, when it isn't its owner. */
  operatorId?: string
}

/** A computer that signed in as a client account. */
export interface Device {
  id: string
  secret: string
  name: string
  status: 'active' | 'revoked'
  /** The client account that the computer works as. */
  accountId: string
  lastSeenAt: string
  /** What the client last reported of itself. */
  activity?: Record<string, unknown>
}

/** What answers without a sign-in: single paths, and all below those that end in a slash. */
const OPEN = [
  '/api/auth/login',
  '/api/client-auth/login',
  '/api/settings/platform-brand',
  '/api/desktop/updates/latest',
  '/api/desktop/publishing-packs/manifest',
  '/api/desktop/publishing-packs/packs/',
  '/api/desktop/monitor-packs/manifest',
  '/api/desktop/monitor-packs/packs/',
]

export function openSession(
  store: Store,
  account: Account,
  bound: Pick<Session, 'deviceId' | 'operatorId'> = {},
): Session {
  // Clients read the middle part to learn whether the token belongs to a registered computer.
  const claims = { sub: account.id, role: account.role, loginDeviceId: bound.deviceId ?? null }
  const parts = [{ alg: 'none', typ: 'JWT' }, claims].map((part) =>
    toBase64Url(utf8(JSON.stringify(part))),
  )
  const session = { token: [...parts, randomSecret()].join('.'), accountId: account.id, ...bound }
  store.sessions.set(session.token, session)
  return session
}

/** The session of a token and its account, unless either has ended. */
export function findSession(
  store: Store,
  token: string,
): { session: Session; account: Account } | undefined {
  const session = store.sessions.get(token)
  const account = session && store.accounts.get(session.accountId)
  if (!account || account.status !== 'active' || hasExpired(store, account)) return undefined
  if (session.deviceId && store.devices.get(session.deviceId)?.status !== 'active') return undefined
  return { session, account }
}

/** Asks every request to /api for a valid token. Open paths take it too, but go on without. */
export function authentication(store: Store): MiddlewareHandler<ServiceEnv> {
  return async (c, next) => {
    const token = /^Bearer (\S{8,8192})$/u.exec(c.req.header('authorization') ?? '')?.[1]
    const signedIn = token === undefined ? undefined : findSession(store, token)
    if (signedIn) {
      c.set('session', signedIn.session)
      c.set('account', signedIn.account)
    } else if (!isOpen(c.req.path)) {
      throw signInRequired()
    }
    await next()
  }
}

/** The signed-in account. With roles, only accounts of these get past. */
export function caller(c: ServiceContext, ...roles: Role[]): Account {
  const account = c.get('account')
  if (!account) throw signInRequired()
  if (roles.length > 0 && !roles.includes(account.role)) {
    throw new Refusal(403, '当前账号没有此操作权限', 'FORBIDDEN')
  }
  return account
}

export function callerSession(c: ServiceContext): Session {
  const session = c.get('session')
  if (!session) throw signInRequired()
  return session
}

function isOpen(path: string): boolean {
  return OPEN.some((open) => (open.endsWith('/') ? path.startsWith(open) : path === open))
}

function signInRequired(): Refusal {
  return new Refusal(401, '登录已失效，请重新登录', 'SESSION_EXPIRED')
}
