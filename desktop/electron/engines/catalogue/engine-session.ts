import type { EngineKey } from '#bridge/platforms.ts'
import { cookieDomain, coversPath } from '../../accounts/outside-windows/browser-cookie.ts'
import { isWithinDomains } from '../../core/outside-address.ts'
import type { AuthenticationHints, PageState } from '../page-contract.ts'
import { ENGINE_TARGETS, isEnginePage } from './engine-catalogue.ts'
import { engineCookies, type EngineCookie } from './engine-cookies.ts'
import { GUEST_KEY, type EngineState } from './engine-state.ts'

const LOGIN_SEGMENT = /\/(?:login|sign[-_]?in|passport|o?auth|sso)(?:\/|$)/iu

/** Whether page and state together show a login. The network and the engine may still deny it. */
export function inspectEngineSession(
  engine: EngineKey,
  state: EngineState,
  page: PageState,
  authentication?: AuthenticationHints,
): boolean {
  const isUsable = !page.loginRequired && !page.challenge && page.composer
  if (!isUsable || !isEnginePage(engine, page.url)) return false
  const url = new URL(page.url)
  if (LOGIN_SEGMENT.test(url.pathname) || state.origin !== url.origin) return false
  if (page.logout) return true
  if (!page.identity) return false

  const names = authentication?.cookieNames ?? ENGINE_TARGETS[engine].cookies
  const isLoginKey = (key: string) =>
    /token|auth|session/iu.test(key) || authentication?.storageKeys.includes(key) === true
  return (
    engineCookies(engine, state.cookies).some(
      (cookie) => names.includes(cookie.name) && goesTo(cookie, url),
    ) || storesLogin(state, isLoginKey)
  )
}

/** Whether there is anything that the engine's account service could be asked about. */
export function hasEngineAuthMaterial(engine: EngineKey, state: EngineState): boolean {
  const names = ENGINE_TARGETS[engine].cookies
  return (
    state.cookies.some(({ name, value }) => names.includes(name) && value !== '') ||
    storesLogin(state, (key) => /token|auth|session|ticket/iu.test(key))
  )
}

/** What sites leave in a storage entry after a logout. */
export function isVoidValue(value: string): boolean {
  return ['', 'null', 'undefined', 'false'].includes(value)
}

function storesLogin(state: EngineState, isLoginKey: (key: string) => boolean): boolean {
  return Object.entries({ ...state.localStorage, ...state.sessionStorage }).some(
    ([key, value]) => isLoginKey(key) && !GUEST_KEY.test(key) && !isVoidValue(value),
  )
}

function goesTo(cookie: EngineCookie, { hostname, pathname }: URL): boolean {
  const domain = cookieDomain(cookie)
  const reachesHost = cookie.hostOnly ? hostname === domain : isWithinDomains(hostname, [domain])
  return reachesHost && coversPath(cookie, pathname)
}
