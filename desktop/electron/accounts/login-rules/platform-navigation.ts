import type { Session } from 'electron'
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'
import { PLATFORM_AUTH_TARGETS } from './platform-targets.ts'

/** Whether an address belongs to the platform, so that its windows may show it. */
export function allowedAuthNavigation(platform: string, address: string): boolean {
  const url = parseSecureAddress(address)
  if (!url || !isPlatformKey(platform)) return false
  const { domains, navigationHosts } = PLATFORM_AUTH_TARGETS[platform]
  return isWithinDomains(url.hostname, domains) || navigationHosts.includes(url.hostname)
}

/**
 * The https form of a plain-http address of a creator host whose secure home page sends visitors on to
 * one. No other address gets one.
 */
export function upgradedAuthNavigation(platform: string, address: string): string | undefined {
  if (!leavesHttps(platform) || !URL.canParse(address)) return undefined
  const url = new URL(address)
  const known =
    url.protocol === 'http:' &&
    url.hostname === PLATFORM_AUTH_TARGETS[platform].backend &&
    !url.port &&
    !url.username &&
    !url.password
  if (!known) return undefined
  url.protocol = 'https:'
  return url.href
}

/**
 * Which addresses a platform's windows may show in this session. Where some must be upgraded, it also
 * takes the session's "before request" hook, of which a session has only one.
 */
export function createPlatformNavigationPolicy(
  session: Pick<Session, 'webRequest'>,
  platform: string,
): (address: string) => boolean {
  if (leavesHttps(platform)) {
    // Loading the https address anew instead would break the load of the login page, and the engine
    // could no longer end an endless chain of redirects.
    const urls = [`http://${PLATFORM_AUTH_TARGETS[platform].backend}/*`]
    session.webRequest.onBeforeRequest({ urls }, ({ url }, answer) => {
      const redirectURL = upgradedAuthNavigation(platform, url)
      answer(redirectURL ? { redirectURL } : { cancel: true })
    })
  }
  return (address) =>
    allowedAuthNavigation(platform, address) ||
    upgradedAuthNavigation(platform, address) !== undefined
}

function leavesHttps(platform: string): platform is PlatformKey {
  return isPlatformKey(platform) && PLATFORM_AUTH_TARGETS[platform].leavesHttps === true
}
