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

/** Where people sign in to a platform, and where their login is found. */
export interface PlatformAuthTarget {
  /** Where a login window starts. */
  readonly loginUrl: string
  /** The platform's domains, each with everything below it; the first is its own. */
  readonly domains: readonly string[]
  /** Further hosts, these alone, to which a platform window may go. */
  readonly navigationHosts: readonly string[]
  /** Further hosts, these alone, whose cookies belong to the platform's login. */
  readonly cookieHosts: readonly string[]
  /** The creator back office: a login counts once it is seen there. */
  readonly backend: string
}

interface PlatformHosts {
  readonly loginDomains: readonly string[]
  readonly creatorHost: string
  readonly signInHosts?: readonly string[]
  readonly extraCookieHosts?: readonly string[]
}

const target = (hosts: PlatformHosts, loginPath = '/'): PlatformAuthTarget =>
  Object.freeze({
    loginUrl: `https://${hosts.creatorHost}${loginPath}`,
    domains: hosts.loginDomains,
    navigationHosts: hosts.signInHosts ?? [],
    cookieHosts: hosts.extraCookieHosts ?? [],
    backend: hosts.creatorHost,
  })

/** The platforms that the host knows; nothing else is a platform key. */
export const PLATFORM_AUTH_TARGETS: Readonly<Record<PlatformKey, PlatformAuthTarget>> =
  Object.freeze({
    baijiahao: target(BAIJIAHAO),
    toutiao: target(TOUTIAO),
    dayu: target(DAYU),
    sohu: target(SOHU),
    wechat_mp: target(WECHAT_MP),
    zhihu: target(ZHIHU, '/creator'),
    xiaohongshu: target(XIAOHONGSHU),
    ctrip: target(CTRIP, '/account/login'),
    bilibili: target(BILIBILI),
    netease: target(NETEASE, '/#/'),
    csdn: target(CSDN),
    douyin: target(DOUYIN),
  })
