import { isSha256 } from '#bridge/identifiers.ts'
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { sha256 } from '../../core/digest.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { BILIBILI, SOHU, WECHAT_MP, XIAOHONGSHU } from '../../core/settings/platforms.ts'
import {
  BILIBILI_ACCOUNT,
  SOHU_ACCOUNT,
  WECHAT_MP_ACCOUNT,
  XIAOHONGSHU_ACCOUNT,
} from '../login-rules/login-cookies.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'
import { cookieDomain, type BrowserCookie } from '../outside-windows/browser-cookie.ts'

/**
 * The media account behind a login, as a digest. It is compared within one platform only and never
 * leaves the host.
 */
export function mediaAccountDigest(platform: string, accountId: string): string {
  return sha256(JSON.stringify([platform, accountId]))
}

export function usesProviderAccountIdentity(platform: string): boolean {
  return isPlatformKey(platform) && PLATFORM_AUTH_TARGETS[platform].namesAccount
}

/** Whether the platform tells at all which account a login belongs to. */
export function hasPlatformAccountIdentityReader(platform: string): boolean {
  return identityCookieOf(platform) !== null || usesProviderAccountIdentity(platform)
}

/** The identity that the cookies name, expired ones included. */
export function platformAccountIdentity(
  platform: string,
  cookies: readonly BrowserCookie[],
): string | undefined {
  const identity = readCookieIdentity(platform, cookies)
  return identity.state === 'known' ? identity.digest : undefined
}

/** The identity that cookies and platform agree on, as far as both name one. */
export function resolvePlatformAccountIdentity(
  platform: string,
  cookies: readonly BrowserCookie[],
  providerIdentity?: string,
): string | undefined {
  const fromCookies = readCookieIdentity(platform, cookies)
  if (fromCookies.state === 'invalid') return undefined
  const provided =
    usesProviderAccountIdentity(platform) && isSha256(providerIdentity)
      ? providerIdentity
      : undefined
  if (fromCookies.state === 'none') return provided
  return provided === undefined || provided === fromCookies.digest ? fromCookies.digest : undefined
}

/**
 * Whether a stored login is from the time before identities were kept, so that only the login itself can
 * prove whose it is.
 */
export function needsLegacyProviderIdentityProof(
  platform: string,
  cookies: readonly BrowserCookie[],
  storedProviderIdentity?: string,
): boolean {
  return (
    usesProviderAccountIdentity(platform) &&
    !isSha256(storedProviderIdentity) &&
    readCookieIdentity(platform, cookies).state === 'none'
  )
}

/** The cookie in which a platform keeps the id of the account. */
interface IdentityCookie {
  name: string
  /** The hosts, each alone, on which it counts. */
  hosts: readonly string[]
  /** The account's id, or undefined when the value can't be one. */
  readId: (value: string) => string | undefined
}

const matching = (pattern: RegExp) => (value: string) => (pattern.test(value) ? value : undefined)
const readNumber = matching(/^\d{1,20}$/u)
const readWord = matching(/^[A-Za-z0-9_-]{1,128}$/u)

/** Null where no cookie does. */
const IDENTITY_COOKIES: Readonly<Record<PlatformKey, IdentityCookie | null>> = {
  bilibili: {
    name: BILIBILI_ACCOUNT,
    hosts: [BILIBILI.loginDomains[0], BILIBILI.creatorHost, BILIBILI.articleHost],
    readId: readNumber,
  },
  sohu: {
    name: SOHU_ACCOUNT,
    hosts: [SOHU.loginDomains[0], SOHU.creatorHost],
    readId: readSohuCreator,
  },
  wechat_mp: {
    name: WECHAT_MP_ACCOUNT,
    hosts: [WECHAT_MP.loginDomains[0], WECHAT_MP.creatorHost],
    readId: readNumber,
  },
  xiaohongshu: {
    name: XIAOHONGSHU_ACCOUNT,
    hosts: [XIAOHONGSHU.loginDomains[0], XIAOHONGSHU.creatorHost],
    readId: readWord,
  },
  zhihu: null,
  netease: null,
  ctrip: null,
  toutiao: null,
  baijiahao: null,
  dayu: null,
  csdn: null,
  douyin: null,
}

function identityCookieOf(platform: string): IdentityCookie | null {
  return isPlatformKey(platform) ? IDENTITY_COOKIES[platform] : null
}

/** The cookie holds the chosen account as JSON. */
function readSohuCreator(value: string): string | undefined {
  try {
    const account: unknown = JSON.parse(decodeURIComponent(value))
    const id = membersOf(account).id
    return typeof id === 'string' || typeof id === 'number' ? readWord(String(id)) : undefined
  } catch {
    return undefined
  }
}

/** "invalid" when a cookie names no possible account, or two of them name different ones. */
type CookieIdentity = { state: 'none' } | { state: 'invalid' } | { state: 'known'; digest: string }

function readCookieIdentity(platform: string, cookies: readonly BrowserCookie[]): CookieIdentity {
  const wanted = identityCookieOf(platform)
  if (!wanted) return { state: 'none' }
  const ids = new Set(
    cookies
      .filter(
        (cookie) => cookie.name === wanted.name && wanted.hosts.includes(cookieDomain(cookie)),
      )
      .map(({ value }) => wanted.readId(value)),
  )
  if (ids.size === 0) return { state: 'none' }
  const [id] = ids
  if (ids.size > 1 || id === undefined) return { state: 'invalid' }
  return { state: 'known', digest: mediaAccountDigest(platform, id) }
}
