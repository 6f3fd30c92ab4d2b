import type { Cookie, CookiesSetDetails } from 'electron'

/** What a cookie is refused for, or the cookie as the session keeps it. */
export interface CheckedCookie extends Omit<Cookie, 'session'> {
  domain: string
  path: string
  secure: boolean
  httpOnly: boolean
  hostOnly: boolean
  /** Whether the address that set it was a secure one. */
  secureSource: boolean
}

const MAX_LENGTH = 4096
const LOOPBACK = /^(?:(?:.+\.)?localhost|127(?:\.\d+){3}|\[::1\])$/u
const ADDRESS = /^(?:\d+(?:\.\d+){3}|\[.*\])$/u

/** The cookie that a request to set one asks for. Throws where a browser would refuse it. */
export function checkCookie(details: CookiesSetDetails): CheckedCookie {
  const { name = '', value = '', sameSite = 'lax', httpOnly = false, expirationDate } = details
  const url = URL.canParse(details.url) ? new URL(details.url) : undefined
  if (!url?.hostname) refuse('its address has no host')
  if (!/^https?:$/u.test(url.protocol)) refuse('its address is none of the web')
  if (!name && !value) refuse('it is empty')
  if (!isPlain(name) || name.includes('=') || !isPlain(value))
    refuse('it holds a forbidden character')
  if (name.length + value.length > MAX_LENGTH) refuse('it is too long')

  const secureSource = url.protocol === 'https:'
  const secure = details.secure ?? sameSite === 'no_restriction'
  if (secure && !secureSource && !LOOPBACK.test(url.hostname)) {
    refuse('a secure cookie needs a secure address')
  }
  if (sameSite === 'no_restriction' && !secure) refuse('a cookie for all sites must be secure')

  if (details.path && (!details.path.startsWith('/') || !isPlain(details.path))) {
    refuse('its path is invalid')
  }
  const path = details.path || url.pathname.slice(0, url.pathname.lastIndexOf('/')) || '/'
  const domain = checkDomain(url.hostname, details.domain ?? '')
  const hostOnly = !domain.startsWith('.')
  const prefix = /^__(?:secure|host)-/iu.exec(name)?.[0].toLowerCase()
  if (prefix && !(secure && secureSource)) refuse('its name promises that it is secure')
  if (prefix === '__host-' && !(hostOnly && !details.domain && path === '/')) {
    refuse('its name promises that it belongs to the whole of one host')
  }
  return {
    name,
    value,
    domain,
    path,
    secure,
    httpOnly,
    sameSite,
    hostOnly,
    secureSource,
    ...(expirationDate === undefined ? {} : { expirationDate }),
  }
}

/** Whether a request to the address carries the cookie. */
export function cookieApplies(
  { domain = '', path = '/', secure }: Pick<Cookie, 'domain' | 'path' | 'secure'>,
  url: URL,
): boolean {
  if (!/^https?:$/u.test(url.protocol)) return false
  if (secure && url.protocol !== 'https:' && !LOOPBACK.test(url.hostname)) return false
  const host = domain.startsWith('.') ? `.${url.hostname}` : url.hostname
  if (domain.startsWith('.') ? !host.endsWith(domain) : host !== domain) return false
  return url.pathname === path || url.pathname.startsWith(path.endsWith('/') ? path : `${path}/`)
}

/** A `Set-Cookie` header as a request to set the cookie. */
export function parseSetCookie(header: string, url: string): CookiesSetDetails {
  const [pair = '', ...attributes] = header.split(';').map((part) => part.trim())
  const [name, value] = splitPair(pair)
  const details: CookiesSetDetails = { url, name, value, sameSite: 'unspecified' }
  let maxAge: number | undefined
  for (const attribute of attributes) {
    const [key, text] = splitPair(attribute)
    switch (key.toLowerCase() || text.toLowerCase()) {
      case 'domain':
        details.domain = text
        break
      case 'path':
        if (text.startsWith('/')) details.path = text
        break
      case 'expires':
        if (!Number.isNaN(Date.parse(text))) details.expirationDate = Date.parse(text) / 1000
        break
      case 'max-age':
        if (/^-?\d+$/u.test(text)) maxAge = Number(text)
        break
      case 'secure':
        details.secure = true
        break
      case 'httponly':
        details.httpOnly = true
        break
      case 'samesite':
        details.sameSite = SAME_SITE[text.toLowerCase()] ?? 'unspecified'
        break
      default:
    }
  }
  details.secure ??= false
  if (maxAge !== undefined) details.expirationDate = Date.now() / 1000 + maxAge
  return details
}

const SAME_SITE: Record<string, CookiesSetDetails['sameSite']> = {
  none: 'no_restriction',
  lax: 'lax',
  strict: 'strict',
}

/** The host itself for a cookie of this host alone, otherwise the domain with a dot before it. */
function checkDomain(host: string, wanted: string): string {
  const domain = wanted.replace(/^\./u, '').toLowerCase()
  if (!domain || (domain === host && (ADDRESS.test(host) || !host.includes('.')))) return host
  const belongs = host === domain || host.endsWith(`.${domain}`)
  if (!belongs || ADDRESS.test(host) || !domain.includes('.'))
    refuse('its domain is not that of its address')
  return `.${domain}`
}

function splitPair(text: string): [name: string, value: string] {
  const at = text.indexOf('=')
  return at < 0 ? ['', text] : [text.slice(0, at).trim(), text.slice(at + 1).trim()]
}

/** No control characters, no semicolon, no blanks around it. */
function isPlain(text: string): boolean {
  // oxlint-disable-next-line no-control-regex
  return !/[\0-\x08\x0a-\x1f\x7f;]/u.test(text) && text.trim() === text
}

function refuse(reason: string): never {
  throw new Error(`The cookie is refused: ${reason}`)
}
