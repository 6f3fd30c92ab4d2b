import { canonicalText } from '../../../page/page-text.ts'
import { isButForNumbers } from '../../../publishing/content/publishing-text.ts'
import type { TextMatch } from '../common-commands.ts'

const MIN_SIMILAR_LENGTH = 80
const EXCERPTS = 8
const EXCERPTS_NEEDED = 6
const MIN_TEXT_LENGTH = 40

/** A text without what platforms change on their own: punctuation, character width, letter case. */
export function readable(value: string | null | undefined): string {
  // Made only here: as a literal it would slow down the parsing of every page function that holds it.
  const punctuation = new RegExp(String.raw`\p{P}`, 'gu')
  return canonicalText(value).normalize('NFKC').replaceAll(punctuation, '').toLowerCase()
}

/** How closely a public page's text follows the article; empty when it is another text. */
export function textMatch(pageText: string, expectedText: string): TextMatch {
  const expected = readable(expectedText)
  if (!expected) return ''
  if (canonicalText(pageText) === canonicalText(expectedText)) return 'exact'
  const shown = readable(pageText)
  if (isButForNumbers(shown, canonicalText(expectedText), readable)) return 'formatted'
  const comparable =
    expected.length >= MIN_SIMILAR_LENGTH &&
    shown.length >= expected.length * 0.85 &&
    shown.length <= expected.length * 1.2
  const width = Math.min(32, Math.floor(expected.length / 12))
  return comparable && holdsExcerpts(shown, expected, width) ? 'similar' : ''
}

/** Of excerpts spread evenly from the first word to the last, most stand in the page in order. */
export function holdsExcerpts(shown: string, expected: string, width: number): boolean {
  let cursor = 0
  let found = 0
  for (let index = 0; index < EXCERPTS; index++) {
    const start = Math.floor((index * (expected.length - width)) / (EXCERPTS - 1))
    const at = shown.indexOf(expected.slice(start, start + width), cursor)
    if (at < 0) continue
    found += 1
    cursor = at + width
  }
  return found >= EXCERPTS_NEEDED
}

/** Whether a public page's heading is the article's title. A title of nothing readable proves nothing. */
export function showsTitle(heading: HTMLElement | undefined, title: string): boolean {
  return readable(title) !== '' && readable(heading?.innerText) === readable(title)
}

/** Whether a page shows a title and a text, and neither is the article's. A short notice is no text. */
export function showsOther(
  heading: HTMLElement | undefined,
  texts: readonly string[],
  { title, text }: { title: string; text: string },
): boolean {
  const hasText = texts.some((shown) => readable(shown).length >= MIN_TEXT_LENGTH)
  const isOurs = showsTitle(heading, title) || texts.some((shown) => textMatch(shown, text))
  return readable(heading?.innerText) !== '' && hasText && !isOurs
}
