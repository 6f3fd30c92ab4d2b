import { isRecord } from '#bridge/shapes.ts'
import {
  decodePackBase64,
  isSignedWith,
  MANIFEST_MAX_BYTES,
  SIGNATURE_BYTES,
} from './page-pack-codec.ts'

interface ManifestRules<Manifest> {
  parse: (bytes: Buffer) => Manifest
  /** Says in the words of its kind of pack what is wrong. */
  refuse: (words: '清单响应无效' | '签名密钥未知' | '签名无效') => never
}

/**
 * Opens the envelope in which the vendor's list of packs arrives. The manifest is parsed first only to
 * learn which key must have signed it.
 */
export function openSignedManifest<Manifest extends { keyId: string }>(
  envelope: unknown,
  keys: Readonly<Record<string, string>>,
  { parse, refuse }: ManifestRules<Manifest>,
): { manifest: Manifest; bytes: Buffer } {
  if (!isRecord(envelope)) return refuse('清单响应无效')
  const bytes = decodePackBase64(envelope.manifest, MANIFEST_MAX_BYTES)
  const signature = decodePackBase64(envelope.signature, SIGNATURE_BYTES)
  const manifest = parse(bytes)
  const key = Object.hasOwn(keys, manifest.keyId) ? keys[manifest.keyId] : undefined
  if (key === undefined) return refuse('签名密钥未知')
  return isSignedWith(key, bytes, signature) ? { manifest, bytes } : refuse('签名无效')
}
