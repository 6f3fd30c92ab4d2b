import { parseSecureAddress } from '../../core/outside-address.ts'
import { XIAOHONGSHU } from '../../core/settings/platforms.ts'
import { publicAddress } from '../kit/article-address.ts'

export const CREATOR_ORIGIN = `https://${XIAOHONGSHU.creatorHost}`
export const NOTE_ORIGIN = `https://${XIAOHONGSHU.noteHost}`

export const NOTE_PATH = /^\/(?:explore|discovery\/item)\/([A-Za-z\d]{16,32})\/?$/u
const SHARING_PARAMETER = 'xsec_token'
const MAX_ADDRESS_LENGTH = 8192
/** The parser would drop or rewrite these without a word. */
const UNSAFE_CHARACTER = /[^!-~\u0080-\u{10FFFF}]|\\|\p{Surrogate}/u

/** A note that the source editor has published. It keeps whichever of its two paths it came by. */
export function publicXiaohongshuUrl(address: unknown): string | null {
  const url = publicAddress(address)
  if (url?.origin !== NOTE_ORIGIN || !NOTE_PATH.test(url.pathname)) return null
  return url.origin + url.pathname.replace(/\/$/u, '')
}

/** The one text for every address of a long-form note, those that are signed for sharing included. */
export function publicXiaohongshuLongformUrl(address: unknown): string | null {
  if (typeof address !== 'string' || address.length > MAX_ADDRESS_LENGTH) return null
  const url = UNSAFE_CHARACTER.test(address) ? undefined : parseSecureAddress(address)
  if (url?.origin !== NOTE_ORIGIN) return null
  url.searchParams.delete(SHARING_PARAMETER)
  const id = publicAddress(url.href)?.pathname.match(NOTE_PATH)?.[1]
  return id ? `${NOTE_ORIGIN}/explore/${id}` : null
}

export function isOnNoteHost(address: string): boolean {
  return URL.canParse(address) && new URL(address).hostname === XIAOHONGSHU.noteHost
}
