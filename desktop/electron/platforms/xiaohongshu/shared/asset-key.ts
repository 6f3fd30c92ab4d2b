/**
 * What the platform calls an image: its address without the query, which is signed anew for every
 * request. Host and page code both read keys here.
 */
import { isWithinDomains, parseSecureAddress } from '../../../core/outside-address.ts'
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { hasUuidCharacters, hasUuidForm } from './plain-data.ts'

const MAX_KEY_LENGTH = 2048
const MAX_SIGNED_LENGTH = 4096

const [OWN_DOMAIN] = XIAOHONGSHU.loginDomains
const LOCAL_ORIGIN = `blob:https://${XIAOHONGSHU.creatorHost}/`
export const HOST_LABEL = /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/u

const RULES = {
  /** What the editor and the layout show. */
  source: isPlatformImage,
  /** What the editor's model holds. */
  model: (url, address) => address.length <= MAX_KEY_LENGTH && isPlatformImage(url),
  /** What a laid-out card shows. */
  representation: (url, address) => isSignedAddress(url, address) && isPlatformImage(url),
  /** What may be loaded ahead of the layout. */
  preview: (url, address) =>
    isSignedAddress(url, address) && XIAOHONGSHU.previewHosts.some((host) => host === url.hostname),
  /** What the request for the cards, and its answer, name. */
  generation: (url, address) =>
    isSignedAddress(url, address) &&
    isPlatformImage(url) &&
    !/[^!-~\u0080-\u{10FFFF}]|\p{Surrogate}/u.test(address) &&
    !url.hash &&
    url.pathname !== '/' &&
    url.hostname.split('.').every((label) => HOST_LABEL.test(label)),
  /** Where a generated card is downloaded. */
  card: (url, address) =>
    address.length <= MAX_SIGNED_LENGTH && isPlatformImage(url) && url.hostname !== OWN_DOMAIN,
} satisfies Record<string, (url: URL, address: string) => boolean>

type KeyRule = keyof typeof RULES

/** Empty for an address that the rule doesn't take. */
export function assetKey(address: unknown, rule: KeyRule = 'source'): string {
  if (typeof address !== 'string') return ''
  const url = parseSecureAddress(address)
  return url && RULES[rule](url, address) ? url.origin + url.pathname : ''
}

/** Whether a text is a key already, and no address that only leads to one. */
export function isAssetKey(value: unknown, rule: KeyRule = 'model'): value is string {
  return value !== '' && assetKey(value, rule) === value
}

/** The editor's own preview of a file, which it shows before and often after the upload. */
export function isLocalSource(address: unknown): address is string {
  return (
    typeof address === 'string' &&
    address.toLowerCase().startsWith(LOCAL_ORIGIN) &&
    hasUuidCharacters(address.slice(LOCAL_ORIGIN.length))
  )
}

/** A local preview whose name has a UUID's groups as well as its characters. */
export function isLocalUuidSource(address: unknown): address is string {
  return isLocalSource(address) && hasUuidForm(address.slice(LOCAL_ORIGIN.length))
}

function isPlatformImage({ hostname }: URL): boolean {
  return isWithinDomains(hostname, [OWN_DOMAIN]) || hostname.endsWith(`.${XIAOHONGSHU.imageDomain}`)
}

function isSignedAddress({ origin, pathname }: URL, address: string): boolean {
  return address.length <= MAX_SIGNED_LENGTH && origin.length + pathname.length <= MAX_KEY_LENGTH
}
