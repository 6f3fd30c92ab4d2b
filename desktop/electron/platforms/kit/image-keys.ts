/** What a platform calls the images that it has taken. Host and page code compare them alike. */
import { sameList } from './lists.ts'

export function areImageKeys(keys: unknown, count: number): keys is string[] {
  return (
    Array.isArray(keys) &&
    keys.length === count &&
    keys.every((key) => typeof key === 'string' && key.trim() !== '')
  )
}

/**
 * The identities that a page names for its first `count` images, as a list to pin. Undefined unless
 * there are exactly that many and those pinned before are still in their places.
 */
export function imageKeysToPin(
  answered: unknown,
  count: number,
  pinned: readonly string[] = [],
): readonly string[] | undefined {
  if (!areImageKeys(answered, count) || !sameList(answered.slice(0, pinned.length), pinned))
    return undefined
  return Object.freeze([...answered])
}
