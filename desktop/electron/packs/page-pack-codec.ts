import { createPublicKey, verify } from 'node:crypto'
import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../core/digest.ts'

/** The rules of script packs that hold for platforms and engines alike. */

export const MANIFEST_MAX_BYTES = 64 * 1024
export const PACK_MAX_BYTES = 4 * 1024 * 1024
export const FUNCTION_MAX_BYTES = 1024 * 1024
/** The signed manifest as it is sent and kept, and the store's own state. */
export const ENVELOPE_MAX_BYTES = 96 * 1024

/** A pack goes by the digest of its bytes, and so does the proof that it was signed. */
export { isSha256 as isPackHash, sha256 as packHash }

/** The bytes of a text in canonical base64, so that one content has exactly one form. */
export function decodePackBase64(text: unknown, limit: number): Buffer {
  if (typeof text === 'string' && text && text.length <= Math.ceil(limit / 3) * 4) {
    const bytes = Buffer.from(text, 'base64')
    // The decoder forgives foreign characters and loose ends; the way back shows them.
    if (bytes.length <= limit && bytes.toString('base64') === text) return bytes
  }
  throw new Error('网页适配包编码无效')
}

export const SIGNATURE_BYTES = 64

export function isSignedWith(publicKeyPem: string, bytes: Buffer, signature: Buffer): boolean {
  const key = createPublicKey(publicKeyPem)
  return (
    key.asymmetricKeyType === 'ed25519' &&
    signature.length === SIGNATURE_BYTES &&
    verify(null, bytes, key, signature)
  )
}

export function isTimeText(value: unknown): value is string {
  if (typeof value !== 'string') return false
  return /^\d{4}-\d\d-\d\dT/u.test(value) && Number.isFinite(Date.parse(value))
}

const FUNCTION_START = /^(?:(?:async )?function\b|(?:async )?\()/u

/** The source text of a page function: one of the host's own, or a record of a pack. */
export function pageFunctionSource(value: unknown): string {
  if (typeof value === 'function') return String(value)
  const source = isRecord(value) && Object.hasOwn(value, 'source') ? value.source : undefined
  if (
    typeof source !== 'string' ||
    !FUNCTION_START.test(source) ||
    Buffer.byteLength(source) > FUNCTION_MAX_BYTES
  ) {
    throw new Error('网页适配包函数源码无效')
  }
  return source
}

export function isPageFunction(value: unknown): boolean {
  try {
    pageFunctionSource(value)
    return true
  } catch {
    return false
  }
}
