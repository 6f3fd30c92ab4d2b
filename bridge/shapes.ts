/** Tests of the shapes that cross a border: requests, replies, stored records. */

/** A plain object: neither null nor a list. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Whether an object holds no key outside the list. A listed key may be missing or undefined. */
export function hasOnlyKeys(value: object, keys: readonly string[]): boolean {
  return Object.keys(value).every((key) => keys.includes(key))
}

/** Whether an object holds all of these keys and no other. */
export function hasExactKeys(value: object, keys: readonly string[]): boolean {
  return Object.keys(value).length === keys.length && hasOnlyKeys(value, keys)
}

/** A whole number within both bounds. */
export function isWhole(
  value: unknown,
  min: number,
  max = Number.MAX_SAFE_INTEGER,
): value is number {
  return Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max
}

/** A text whose length, in UTF-16 units, lies within both bounds. */
export function isText(value: unknown, min: number, max: number): value is string {
  return typeof value === 'string' && value.length >= min && value.length <= max
}

/** A text of at most `max` UTF-16 units without half a surrogate pair. It may be empty. */
export function isWellFormedText(value: unknown, max: number): value is string {
  return isText(value, 0, max) && !/\p{Surrogate}/u.test(value)
}

/** Builds a test for the members of a fixed list. */
export function oneOf<const T extends readonly unknown[]>(
  allowed: T,
): (value: unknown) => value is T[number] {
  return (value): value is T[number] => allowed.includes(value)
}
