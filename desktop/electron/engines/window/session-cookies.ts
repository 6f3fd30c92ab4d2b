/** Cookies go through the debugger: Electron's own calls lose their partition and their source. */
import type { EngineKey } from '#bridge/platforms.ts'
import { YUANBAO } from '../../core/settings/engines.ts'
import { engineCookies, type EngineCookie } from '../catalogue/engine-cookies.ts'

type Command = (method: string, parameters?: object) => Promise<unknown>

interface ProtocolCookie extends Omit<EngineCookie, 'sameSite'> {
  sameSite?: string
  expires: number
}

const SAME_SITE = [
  { protocol: 'None', stored: 'no_restriction' },
  { protocol: 'Lax', stored: 'lax' },
  { protocol: 'Strict', stored: 'strict' },
]

/** The cookies that the engine may keep, and the counts by which a lost login can be explained. */
export async function captureMonitorCookies(engine: EngineKey, command: Command) {
  const { cookies: found } = (await command('Network.getAllCookies')) as {
    cookies: ProtocolCookie[]
  }
  const cookies = engineCookies(engine, found.map(toStored))
  const summary = {
    cookieCount: found.length,
    retainedCookieCount: cookies.length,
    parentDomainCookieCount: found.filter(
      ({ domain }) => domain === `.${YUANBAO.parentCookieDomain}`,
    ).length,
    partitionedCookieCount: found.filter(({ partitionKey }) => partitionKey).length,
  }
  return { cookies, summary }
}

export async function restoreMonitorCookies(
  engine: EngineKey,
  stored: EngineCookie[],
  command: Command,
): Promise<void> {
  const cookies = engineCookies(engine, stored).map(toProtocol)
  if (cookies.length > 0) await command('Network.setCookies', { cookies })
}

/** The error's own text may hold a cookie. */
export function sessionRestoreReason(error: unknown): string {
  const text = String(error)
  if (text.includes('EXCLUDE_OVERWRITE_HTTP_ONLY')) return 'COOKIE_HTTP_ONLY_CONFLICT'
  return /cookie/iu.test(text) ? 'COOKIE_RESTORE_REJECTED' : 'SESSION_RESTORE_REJECTED'
}

function toStored({ expires, sameSite, ...cookie }: ProtocolCookie): object {
  return {
    ...cookie,
    hostOnly: !cookie.domain.startsWith('.'),
    sameSite: SAME_SITE.find(({ protocol }) => protocol === sameSite)?.stored ?? 'unspecified',
    ...(!cookie.session && expires > 0 && { expirationDate: expires }),
  }
}

function toProtocol(cookie: EngineCookie): object {
  const { domain, hostOnly, sameSite, expirationDate, session: _endsWithSession, ...same } = cookie
  const scheme = cookie.sourceScheme === 'NonSecure' ? 'http' : 'https'
  const policy = SAME_SITE.find(({ stored }) => stored === sameSite)?.protocol
  return {
    ...same,
    url: `${scheme}://${domain.replace(/^\./u, '')}${cookie.path}`,
    // Named, even its own host would make the cookie one for everything below it.
    ...(!hostOnly && { domain }),
    ...(policy && { sameSite: policy }),
    ...(expirationDate !== undefined && { expires: expirationDate }),
  }
}
