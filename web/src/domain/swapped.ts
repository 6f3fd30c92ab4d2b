/** A copy in which two entries have changed places; nothing moves beyond either end. */
export function swapped<T>(list: readonly T[], one: number, other: number): T[] {
  const [first, second] = [list[one], list[other]]
  if (first === undefined || second === undefined) return [...list]
  return list.with(one, second).with(other, first)
}
