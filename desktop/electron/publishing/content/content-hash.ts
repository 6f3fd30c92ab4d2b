import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'

/** Names an article in claims and receipts. The service computes the same. */
export function contentHash(title: string, content: string): string {
  return sha256(JSON.stringify([title, content]))
}

/** JSON with the members of every object in order, so that equal values have equal digests. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value)
  const members = Object.keys(value)
    .toSorted()
    .map((key) => `${JSON.stringify(key)}:${canonicalJson(value[key])}`)
  return `{${members.join(',')}}`
}
