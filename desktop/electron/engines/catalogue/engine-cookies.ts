import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord, isText, isWhole, oneOf } from '#bridge/shapes.ts'
import {
  cookieDomain,
  isSameSite,
  type BrowserCookie,
} from '../../accounts/outside-windows/browser-cookie.ts'
import { isWithinDomains } from '../../core/outside-address.ts'
import { ENGINE_TARGETS, engineId, engineNavigation, isOrigin } from './engine-catalogue.ts'

export interface EngineCookie extends BrowserCookie {
  domain: string
  path: string
  sourceScheme?: 'Unset' | 'NonSecure' | 'Secure'
  sourcePort?: number
  partitionKey?: { topLevelSite: string; hasCrossSiteAncestor: boolean }
}

const MAX_COOKIES = 1000

const isFlag = (value: unknown) => typeof value === 'boolean'

const OPTIONAL_FIELDS: Record<string, (value: unknown) => boolean> = {
  secure: isFlag,
  httpOnly: isFlag,
  sameSite: isSameSite,
  expirationDate: Number.isFinite,
  session: isFlag,
  hostOnly: isFlag,
  sourceScheme: oneOf(['Unset', 'NonSecure', 'Secure']),
  sourcePort: (port) => port === -1 || isWhole(port, 1, 65_535),
}
const COPIED_FIELDS = ['name', 'value', 'domain', 'path', ...Object.keys(OPTIONAL_FIELDS)]

/** The cookies that an engine's login may keep. Foreign, malformed and expired ones are dropped. */
export function engineCookies(engine: unknown, values: unknown, now = Date.now()): EngineCookie[] {
  if (!engineId(engine) || !Array.isArray(values)) return []
  return values
    .filter(isCookie)
    .filter((cookie) => hasOwnDomain(engine, cookie) && hasOwnPartition(engine, cookie))
    .filter(({ expirationDate }) => expirationDate === undefined || expirationDate * 1000 > now)
    .slice(0, MAX_COOKIES)
    .map(copyCookie)
}

function isCookie(row: unknown): row is EngineCookie {
  return (
    isRecord(row) &&
    isText(row.name, 1, 2048) &&
    isText(row.value, 1, 16_384) &&
    typeof row.domain === 'string' &&
    isText(row.path, 1, 2048) &&
    row.path.startsWith('/') &&
    row.partitionKeyOpaque !== true &&
    (row.partitionKey === undefined || isPartitionKey(row.partitionKey)) &&
    Object.entries(OPTIONAL_FIELDS).every(
      ([name, fits]) => row[name] === undefined || fits(row[name]),
    )
  )
}

function isPartitionKey(key: unknown): boolean {
  return isRecord(key) && isFlag(key.hasCrossSiteAncestor) && isOrigin(key.topLevelSite)
}

function hasOwnDomain(engine: EngineKey, cookie: EngineCookie): boolean {
  const { domains, parentCookieDomain } = ENGINE_TARGETS[engine]
  const domain = cookieDomain(cookie)
  return isWithinDomains(domain, domains) || (domain === parentCookieDomain && !cookie.hostOnly)
}

function hasOwnPartition(engine: EngineKey, { partitionKey }: EngineCookie): boolean {
  if (!partitionKey || engineNavigation(engine, partitionKey.topLevelSite)) return true
  const { parentCookieDomain } = ENGINE_TARGETS[engine]
  return (
    parentCookieDomain !== undefined &&
    partitionKey.topLevelSite === `https://${parentCookieDomain}`
  )
}

function copyCookie(cookie: EngineCookie): EngineCookie {
  const known = Object.entries(cookie).filter(
    ([name, value]) => COPIED_FIELDS.includes(name) && value !== undefined,
  )
  const copy = Object.fromEntries(known) as EngineCookie
  if (!cookie.partitionKey) return copy
  const { topLevelSite, hasCrossSiteAncestor } = cookie.partitionKey
  return { ...copy, partitionKey: { topLevelSite, hasCrossSiteAncestor } }
}
