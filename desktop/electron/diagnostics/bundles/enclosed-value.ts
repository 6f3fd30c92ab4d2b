import type { FindEnd } from './secret-rules.ts'

/**
 * Finds the end of one value in quotes or brackets, however many pieces of text it spans. The search
 * begins at the value's first character.
 */
export function enclosedValue(): FindEnd {
  let depth = 0
  let quote = ''
  /** Backslashes before the quote that opened a text: within another text it was escaped itself. */
  let escapes = 0
  let backslashes = 0

  return (text, from, limit) => {
    for (let place = from; place < limit; place += 1) {
      const character = text[place]!
      if (character === '\\') {
        backslashes += 1
        continue
      }
      const before = backslashes
      backslashes = 0
      const mark = quoteAt(text, place, character)
      if (quote === '') {
        if (mark !== '') {
          quote = mark
          escapes = before
        } else if (character === '{' || character === '[') {
          depth += 1
        } else if (character === '}' || character === ']') {
          depth -= 1
          if (depth === 0) return place + 1
        }
      } else if (mark === quote && before % (2 * escapes + 2) === escapes) {
        // Anything else before the quote would make it part of the text.
        quote = ''
        if (depth === 0) return place + mark.length
      }
    }
    return undefined
  }
}

function quoteAt(text: string, place: number, character: string): string {
  if (character === '"' || character === "'" || character === '`') return character
  return character === '&' && text.startsWith('&quot;', place) ? '&quot;' : ''
}
