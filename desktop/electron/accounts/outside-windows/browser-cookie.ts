import { oneOf } from '#bridge/shapes.ts'

/** A cookie as a browser session reports it and the credential vault keeps it. */
export interface BrowserCookie {
  name: string
  value: string
  /** With a leading dot, or without one. */
  domain?: string
  path?: string
  /** Goes to its domain alone, to nothing below it. */
  hostOnly?: boolean
  /** In seconds, perhaps with a fraction. Missing when the cookie ends with the browser session. */
  expirationDate?: number
  secure?: boolean
  httpOnly?: boolean
  session?: boolean
  sameSite?: (typeof SAME_SITE_RULES)[number]
}

const SAME_SITE_RULES = ['unspecified', 'no_restriction', 'lax', 'strict'] as const
export const isSameSite = oneOf(SAME_SITE_RULES)

/** The domain in lower case, without a leading dot. */
export function cookieDomain({ domain = '' }: BrowserCookie): string {
  return domain.replace(/^\./u, '').toLowerCase()
}

/** Whether the browser sends the cookie to a path, as far as the path decides. */
export function coversPath({ path = '/' }: BrowserCookie, requested: string): boolean {
  return requested === path || requested.startsWith(path.endsWith('/') ? path : `${path}/`)
}

/** Whether the cookie holds a value and hasn't expired. */
export function isLiveCookie({ value, expirationDate }: BrowserCookie, nowMs: number): boolean {
  if (value === '') return false
  if (expirationDate === undefined) return true
  return Number.isFinite(expirationDate) && expirationDate * 1000 > nowMs
}
