/** Comparisons of lists, by identity of their items. Host and page code use them alike. */

/** The same items in the same order. A list that is missing equals none. */
export function sameList(
  one: readonly unknown[] | undefined,
  other: readonly unknown[] | undefined,
): boolean {
  if (!one || !other) return false
  return one.length === other.length && one.every((item, index) => item === other[index])
}

export function areDistinct(items: readonly unknown[] = []): boolean {
  return new Set(items).size === items.length
}
