import { isRecord } from '#bridge/shapes.ts'

/**
 * Whether two records say the same. The service may order the members of what it stores in its own
 * way, trim texts, and keep an empty member for a missing one.
 */
export function isSameContent(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((entry, at) => isSameContent(entry, other[at]))
  }
  if (isRecord(one) && isRecord(other)) {
    return Object.keys({ ...one, ...other }).every((name) => isSameContent(one[name], other[name]))
  }
  return plain(one) === plain(other)
}

function plain(value: unknown): unknown {
  return typeof value === 'string' ? value.trim() : (value ?? '')
}
