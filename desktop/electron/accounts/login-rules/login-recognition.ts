import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import {
  cookieDomain,
  coversPath,
  isLiveCookie,
  type BrowserCookie,
} from '../outside-windows/browser-cookie.ts'
import { isWithinDomains } from '../../core/outside-address.ts'
import { allowedAuthNavigation } from './platform-navigation.ts'
import {
  BAIJIAHAO_LOGIN,
  BILIBILI_LOGIN,
  CSDN_LOGIN,
  CTRIP_LOGIN,
  DOUYIN_LOGIN,
  NETEASE_LOGIN,
  WECHAT_MP_LOGIN,
  XIAOHONGSHU_LOGINS,
  ZHIHU_LOGIN,
} from './login-cookies.ts'
import { PLATFORM_AUTH_TARGETS } from './platform-targets.ts'

/** What the platform's own server said about the login, where it was asked. */
export interface LoginVerification {
  ready: boolean
  reason?: string
  /** The media account behind the login, where the answer names it. */
  identityHash?: string
}

export type LoginVerdict =
  | { ready: false; reason: string }
  | { ready: true; reason: 'credential_detected'; cookies: BrowserCookie[] }

/** Copies of the cookies that belong to the platform's login and are still alive. */
export function platformCookies(
  platform: string,
  cookies: readonly BrowserCookie[],
  nowMs = Date.now(),
): BrowserCookie[] {
  if (!isPlatformKey(platform)) return []
  const { domains, cookieHosts } = PLATFORM_AUTH_TARGETS[platform]
  return cookies
    .filter((cookie) => {
      const domain = cookieDomain(cookie)
      const own = isWithinDomains(domain, domains) || cookieHosts.includes(domain)
      return own && isLiveCookie(cookie, nowMs)
    })
    .map((cookie) => ({ ...cookie }))
}

/** Sign-in and security pages of any platform: whoever sees one isn't through yet. */
const SIGN_IN_PAGE =
  /login|signin|passport|captcha|verify|verification|challenge|security|clientauth/iu

/**
 * Whether a login of the platform is present on the page. It promises nothing about publishing, and
 * where cookies prove too little it needs the answer of the platform's server.
 */
export function inspectPlatformLogin(
  platform: string,
  address: string,
  cookies: readonly BrowserCookie[],
  nowMs = Date.now(),
  verification?: LoginVerification,
): LoginVerdict {
  if (!isPlatformKey(platform) || !allowedAuthNavigation(platform, address)) {
    return notReady('unsupported_page')
  }
  const page = new URL(address)
  const { backend, signInPage } = PLATFORM_AUTH_TARGETS[platform]
  const verified =
    verification?.ready === true && verification.reason === `${platform}_creator_verified`
  const hasPassed = verified && signInPage === 'may-keep-address'
  const signingIn = SIGN_IN_PAGE.test(page.pathname + page.hash) && !hasPassed
  if (page.hostname !== backend || signingIn) return notReady('login_required')

  const login = platformCookies(platform, cookies, nowMs)
  const sent = login.filter((cookie) => reaches(cookie, backend, page.pathname))
  const names = new Set(sent.map(({ name }) => name))
  const has = (...anyOf: string[]) => anyOf.some((name) => names.has(name))
  const missing = LOGIN_RULES[platform]({ has, page, verified, verification })
  if (missing) return notReady(missing)
  return login.length > 0
    ? { ready: true, reason: 'credential_detected', cookies: login }
    : notReady(CREDENTIAL_MISSING)
}

/** Whether the platform's server vouches for a login that looks complete. */
export function isLiveServerVerified(
  platform: PlatformKey,
  verification: LoginVerification | undefined,
): boolean {
  if (PLATFORM_AUTH_TARGETS[platform].admitsOnlyMembers) return true
  return verification?.ready === true || verification?.identityHash !== undefined
}

const notReady = (reason: string): LoginVerdict => ({ ready: false, reason })

function reaches(cookie: BrowserCookie, host: string, path: string): boolean {
  const domain = cookieDomain(cookie)
  const sentToHost = cookie.hostOnly ? domain === host : isWithinDomains(host, [domain])
  return sentToHost && coversPath(cookie, path)
}

interface LoginEvidence {
  /** Whether the page gets a cookie of one of these names. */
  has: (...anyOf: string[]) => boolean
  page: URL
  /** The platform's server recognised the creator. */
  verified: boolean
  verification: LoginVerification | undefined
}

/** Names what the login lacks, if anything. */
type LoginRule = (evidence: LoginEvidence) => string | undefined

const CREDENTIAL_MISSING = 'credential_missing'

const needs =
  (present: (evidence: LoginEvidence) => boolean): LoginRule =>
  (evidence) =>
    present(evidence) ? undefined : CREDENTIAL_MISSING

const needsVerification =
  (unavailable: string): LoginRule =>
  ({ verified, verification }) =>
    verified ? undefined : verification?.reason || unavailable

const LOGIN_RULES: Record<PlatformKey, LoginRule> = {
  baijiahao: needs(({ has }) => has(...BAIJIAHAO_LOGIN)),
  toutiao: needs(({ has }) => has(...DOUYIN_LOGIN)),
  // Dayu and Sohu know several ways to sign in, each with cookies of its own.
  dayu: needsVerification('dayu_check_unavailable'),
  sohu: needsVerification('sohu_check_unavailable'),
  wechat_mp: needs(
    ({ has, page }) =>
      has(...WECHAT_MP_LOGIN) &&
      (has('appmsg_token') || /^\d+$/u.test(page.searchParams.get('token') ?? '')) &&
      /^\/cgi-bin\/(?:home|appmsg|masssend|setting|user_tag|draft)/u.test(page.pathname),
  ),
  zhihu: needs(({ has, page }) => has(ZHIHU_LOGIN) && /^\/creator(?:\/|$)/u.test(page.pathname)),
  xiaohongshu: needs(({ has }) =>
    XIAOHONGSHU_LOGINS.some((login) => login.every((name) => has(name))),
  ),
  ctrip: needs(
    ({ has, page }) =>
      has(CTRIP_LOGIN) && /^\/(?:home|publish|content|manage)\//u.test(page.pathname),
  ),
  bilibili: needs(({ has }) => BILIBILI_LOGIN.every((name) => has(name))),
  netease: ({ has, verified, verification }) => {
    if (verified) return undefined
    if (verification?.reason === 'netease_session_rejected') return verification.reason
    return has(...NETEASE_LOGIN) ? undefined : CREDENTIAL_MISSING
  },
  csdn: needs(({ has }) => CSDN_LOGIN.every((name) => has(name))),
  // Cookies and address look the same after the session has expired; only the server can tell.
  douyin: (evidence) =>
    evidence.has(...DOUYIN_LOGIN)
      ? needsVerification('douyin_check_unavailable')(evidence)
      : CREDENTIAL_MISSING,
}
