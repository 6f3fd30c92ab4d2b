import { hasOnlyKeys, isRecord } from '#bridge/shapes.ts'
import { isSameSite, type BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { incompatibleCookie, vaultFailure } from './credential-failures.ts'

// oxlint-disable-next-line no-control-regex -- it looks for control characters
export const CONTROL = /[\0-\x1f\x7f]/u

const MAX_COOKIES = 1000
const MAX_BYTES = 1024 * 1024

/** The list as it was given: a site gets its cookies back exactly as it set them. */
export function parseCookies(value: unknown): BrowserCookie[] {
  if (!Array.isArray(value) || value.length === 0 || value.length > MAX_COOKIES) {
    throw vaultFailure('noCookies')
  }
  const cookies = value.map(parseCookie)
  if (Buffer.byteLength(JSON.stringify(cookies)) > MAX_BYTES) throw vaultFailure('cookiesTooLarge')
  return cookies
}

const FLAGS = ['secure', 'httpOnly', 'session', 'hostOnly']
const FIELDS = ['name', 'value', 'domain', 'path', ...FLAGS, 'expirationDate', 'sameSite']

function parseCookie(cookie: unknown): BrowserCookie {
  if (!isRecord(cookie)) throw vaultFailure('noCookie')
  if (!hasOnlyKeys(cookie, FIELDS)) throw incompatibleCookie('COOKIE_UNKNOWN_FIELD')
  checkText(cookie, 'name', 4096)
  checkText(cookie, 'value', 16_384)
  const domain = checkText(cookie, 'domain', 253)
  const path = checkText(cookie, 'path', 2048)
  if (!/^\.?[A-Za-z0-9.-]+$/u.test(domain)) throw incompatibleCookie('COOKIE_DOMAIN_FORMAT')
  if (!path.startsWith('/')) throw incompatibleCookie('COOKIE_PATH_FORMAT')
  for (const flag of FLAGS) {
    const value = cookie[flag]
    if (value !== undefined && typeof value !== 'boolean') {
      throw incompatibleCookie(`COOKIE_${flag.toUpperCase()}_TYPE`)
    }
  }
  const { expirationDate = 0, sameSite } = cookie
  if (typeof expirationDate !== 'number' || !(expirationDate >= 0 && expirationDate < Infinity)) {
    throw vaultFailure('invalidExpiry')
  }
  if (sameSite !== undefined && !isSameSite(sameSite)) {
    throw incompatibleCookie('COOKIE_SAMESITE_VALUE')
  }
  return cookie as unknown as BrowserCookie
}

function checkText(cookie: Record<string, unknown>, field: string, limit: number): string {
  const text = cookie[field]
  const rule = `COOKIE_${field.toUpperCase()}`
  if (typeof text !== 'string') throw incompatibleCookie(`${rule}_TYPE`)
  if (text.length > limit) throw incompatibleCookie(`${rule}_LENGTH`)
  if (CONTROL.test(text)) throw incompatibleCookie(`${rule}_CONTROL`)
  return text
}
