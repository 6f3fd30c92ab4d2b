import { isUtf8 } from 'node:buffer'
import { membersOf } from '../../core/foreign-data.ts'

/**
 * - `shape`: no text and flag, or a text longer than any within the limit could be
 * - `base64`: another alphabet, or no whole groups
 * - `limit`: more bytes than the limit, or base64 that doesn't encode its bytes the one standard way
 * - `utf8`: the bytes, or the text's own surrogates, make no text
 */
export type BodyFault = 'shape' | 'base64' | 'limit' | 'utf8'

const BASE64 = /^[A-Za-z0-9+/]*={0,2}$/u

/** The text in an answer to `Network.getResponseBody`. Its length is tested before anything is decoded. */
export function bodyText(
  answer: unknown,
  limitBytes: number,
): { text: string; fault?: undefined } | { text?: undefined; fault: BodyFault } {
  const { body, base64Encoded } = membersOf(answer)
  if (typeof body !== 'string' || typeof base64Encoded !== 'boolean') return { fault: 'shape' }
  if (body.length > (base64Encoded ? Math.ceil(limitBytes / 3) * 4 : limitBytes)) {
    return { fault: 'shape' }
  }
  if (!base64Encoded) {
    if (Buffer.byteLength(body) > limitBytes) return { fault: 'limit' }
    return /\p{Surrogate}/u.test(body) ? { fault: 'utf8' } : { text: body }
  }
  if (body.length % 4 !== 0 || !BASE64.test(body)) return { fault: 'base64' }
  const bytes = Buffer.from(body, 'base64')
  if (bytes.length > limitBytes || bytes.toString('base64') !== body) return { fault: 'limit' }
  return isUtf8(bytes) ? { text: bytes.toString('utf8') } : { fault: 'utf8' }
}
