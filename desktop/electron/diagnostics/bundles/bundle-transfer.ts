import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { BUNDLE_PART_CHARS, LARGE_BUNDLE_ENCODED_LIMIT } from './bundle-limits.ts'
import type { PageFailureBundle } from './page-bundle.ts'

/** Names a packed bundle and the parts that it lies in. */
export interface BundleTransfer extends Omit<PageFailureBundle, 'data'> {
  /** Of all parts together */
  encodedBytes: number
  partCount: number
}

export function bundleTransfer({ data, ...bundle }: PageFailureBundle): BundleTransfer {
  const { schema, encoding, sha256, rawBytes } = bundle
  const encodedBytes = data.reduce((length, part) => length + part.length, 0)
  return { schema, encoding, sha256, rawBytes, encodedBytes, partCount: data.length }
}

/** How long a part has to be. */
export function partLength({ encodedBytes }: BundleTransfer, index: number): number {
  return Math.min(BUNDLE_PART_CHARS, encodedBytes - index * BUNDLE_PART_CHARS)
}

/** A stored transfer, or null for anything else. */
export function parseBundleTransfer(value: unknown): BundleTransfer | null {
  if (!isRecord(value) || value.chunked !== true) return null
  const { schema, encoding, sha256, rawBytes, encodedBytes, partCount } = value
  if ((schema !== 1 && schema !== 2) || encoding !== 'gzip-base64' || !isSha256(sha256)) return null
  if (!isWhole(rawBytes, 1) || !isWhole(encodedBytes, 1, LARGE_BUNDLE_ENCODED_LIMIT)) return null
  return partCount === Math.ceil(encodedBytes / BUNDLE_PART_CHARS)
    ? { schema, encoding, sha256, rawBytes, encodedBytes, partCount }
    : null
}
