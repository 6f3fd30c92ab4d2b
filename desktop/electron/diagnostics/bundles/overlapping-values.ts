import type { FindEnd } from './secret-rules.ts'

/** Each open value reads the text once more. A text that nests more than this is hidden to its end. */
const MAX_OPEN_VALUES = 16

/**
 * Finds the end of a value together with all that begin within it. Nobody can tell whether a quote
 * opens a text or closes one: in `"&token="+t;{pwd:"x"}` the first "value" swallows the second name.
 */
export function overlappingValues(
  first: RegExpExecArray,
  opening: RegExp,
  endsOf: (opening: RegExpExecArray) => FindEnd[],
): FindEnd {
  /** The values that the last piece left open, with how far into the next one they begin. */
  let unfinished = endsOf(first).map((findEnd) => ({ findEnd, ahead: 0 }))
  let endless = false

  return (text, from, limit) => {
    if (endless) return undefined
    const resumed = unfinished
    unfinished = []
    let ends: number[] = []
    const follow = (findEnd: FindEnd, start: number): void => {
      const end = findEnd(text, start, limit)
      if (end === undefined) unfinished.push({ findEnd, ahead: Math.max(start - limit, 0) })
      ends.push(end ?? Infinity)
    }
    for (const { findEnd, ahead } of resumed) follow(findEnd, from + ahead)

    opening.lastIndex = from
    while (ends.length <= MAX_OPEN_VALUES) {
      const reach = Math.max(...ends)
      const inner = opening.exec(text)
      if (!inner || inner.index >= Math.min(reach, limit)) {
        return unfinished.length === 0 ? reach : undefined
      }
      ends = ends.filter((end) => end > inner.index)
      for (const findEnd of endsOf(inner)) follow(findEnd, inner.index + inner[0].length)
    }
    endless = true
    return undefined
  }
}
