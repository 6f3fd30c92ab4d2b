import type { Size } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import {
  BAIJIAHAO,
  BILIBILI,
  CSDN,
  CTRIP,
  DAYU,
  DOUYIN,
  NETEASE,
  SOHU,
  TOUTIAO,
  WECHAT_MP,
  XIAOHONGSHU,
  ZHIHU,
} from '../../core/settings/platforms.ts'

/** Where people sign in to a platform, where their login is found, and what it is like. */
export interface PlatformAuthTarget extends LoginTraits {
  /** Where a login window starts. */
  readonly loginUrl: string
  /** Where it starts with a stored login, if the login page would hide that. */
  readonly entryUrl: string
  /** The page at which stored cookies are judged, although no window shows it. */
  readonly homeUrl: string
  /** The platform's domains, each with everything below it; the first is its own. */
  readonly domains: readonly string[]
  /** Further hosts, these alone, to which a platform window may go. */
  readonly navigationHosts: readonly string[]
  /** Further hosts, these alone, whose cookies belong to the platform's login. */
  readonly cookieHosts: readonly string[]
  /** The creator back office: a login counts once it is seen there. */
  readonly backend: string
}

interface LoginTraits {
  /** Otherwise only a window can show whether stored cookies are a login. */
  readonly cookiesProveLogin: boolean
  /** Its own server or page tells whose login it is, which cookies do on few platforms. */
  readonly namesAccount: boolean
  /**
   * What its sign-in page says of a login. Where it wrongly counts as "ended", good logins get lost: some
   * platforms pass through it to renew one, or keep its address after the creator home has appeared.
   */
  readonly signInPage: 'ended' | 'may-renew' | 'may-keep-address'
  /** Its back office opens to nobody who isn't signed in. */
  readonly admitsOnlyMembers?: boolean
  /** Its secure home page sends visitors on over plain http. */
  readonly leavesHttps?: boolean
  /** How long a person may take to sign in, if not as long as elsewhere. */
  readonly loginLimitMs?: number
  readonly loginWindow?: Size & { minWidth: number; minHeight: number }
}

interface PlatformHosts {
  readonly loginDomains: readonly string[]
  readonly creatorHost: string
  readonly signInHosts?: readonly string[]
  readonly extraCookieHosts?: readonly string[]
}

/** The pages of the back office, by their paths. */
interface LoginPages {
  login?: string
  entry?: string
  /** Needed where the address of the login page could not belong to somebody who is signed in. */
  home?: string
}

function target(
  { creatorHost, ...hosts }: PlatformHosts,
  { login = '/', entry = login, home = login, ...traits }: LoginPages & LoginTraits,
): PlatformAuthTarget {
  return Object.freeze({
    ...traits,
    loginUrl: `https://${creatorHost}${login}`,
    entryUrl: `https://${creatorHost}${entry}`,
    homeUrl: `https://${creatorHost}${home}`,
    domains: hosts.loginDomains,
    navigationHosts: hosts.signInHosts ?? [],
    cookieHosts: hosts.extraCookieHosts ?? [],
    backend: creatorHost,
  })
}

/** The platforms that the host knows; nothing else is a platform key. */
export const PLATFORM_AUTH_TARGETS: Readonly<Record<PlatformKey, PlatformAuthTarget>> =
  Object.freeze({
    baijiahao: target(BAIJIAHAO, {
      cookiesProveLogin: true,
      namesAccount: true,
      signInPage: 'may-renew',
      leavesHttps: true,
    }),
    toutiao: target(TOUTIAO, {
      cookiesProveLogin: true,
      namesAccount: true,
      signInPage: 'ended',
    }),
    dayu: target(DAYU, {
      cookiesProveLogin: false,
      namesAccount: true,
      signInPage: 'ended',
      loginWindow: { width: 1100, height: 760, minWidth: 900, minHeight: 620 },
    }),
    sohu: target(SOHU, {
      entry: '/home?from=gate',
      cookiesProveLogin: false,
      namesAccount: false,
      signInPage: 'ended',
    }),
    wechat_mp: target(WECHAT_MP, {
      home: '/cgi-bin/home',
      cookiesProveLogin: false,
      namesAccount: false,
      signInPage: 'ended',
      admitsOnlyMembers: true,
    }),
    zhihu: target(ZHIHU, {
      login: '/creator',
      cookiesProveLogin: true,
      namesAccount: true,
      signInPage: 'ended',
    }),
    xiaohongshu: target(XIAOHONGSHU, {
      cookiesProveLogin: true,
      namesAccount: true,
      signInPage: 'ended',
      loginLimitMs: 60 * 60_000,
    }),
    ctrip: target(CTRIP, {
      login: '/account/login',
      entry: '/home/home?accountsource=c',
      home: '/home/home',
      cookiesProveLogin: true,
      namesAccount: false,
      signInPage: 'ended',
    }),
    bilibili: target(BILIBILI, {
      cookiesProveLogin: true,
      namesAccount: false,
      signInPage: 'ended',
    }),
    netease: target(NETEASE, {
      login: '/#/',
      cookiesProveLogin: true,
      namesAccount: false,
      signInPage: 'may-keep-address',
    }),
    csdn: target(CSDN, {
      cookiesProveLogin: true,
      namesAccount: false,
      signInPage: 'ended',
    }),
    douyin: target(DOUYIN, {
      cookiesProveLogin: false,
      namesAccount: false,
      signInPage: 'ended',
    }),
  })
