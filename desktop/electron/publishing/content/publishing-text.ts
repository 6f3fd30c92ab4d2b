/**
 * The form in which every title and text is compared between a task and a platform's page: editors
 * rearrange white space at will and scatter zero-width characters.
 */
export function normalizePublishingText(value: unknown): string {
  return String(value)
    .normalize('NFC')
    .replaceAll(/[\s\u200B-\u200D]+/gu, '')
}

/** A table may hold more numbers in a row than any step, and would take too long in one piece. */
const STEP_SIGNS = /((?<!\d)(?:\d+\.){1,6}|•)/u

/**
 * Whether a text is the expected one, maybe without the numbers and signs of steps: those are text or a list's own,
 * depending on the platform and on the version that has published. `formOf` gives `expected` the form of `shown`.
 */
export function isButForNumbers(
  shown: string,
  expected: string,
  formOf = (text: string) => text,
): boolean {
  const pieces = ['', ...expected.split(STEP_SIGNS)]
  let end = 0
  for (let index = 0; index < pieces.length; index += 2) {
    const [numbers = '', words = ''] = pieces.slice(index, index + 2)
    // Of "2.3.5 升" the step's number is the first, and an amount the rest.
    const found = [...numbers.split(/(?<=\.)/u), '']
      .map((_number, from, all) => formOf(all.slice(from).join('') + words))
      .find((text) => shown.startsWith(text, end))
    if (found === undefined) return false
    end += found.length
  }
  return end > 0 && end === shown.length
}

export function hasControlCharacters(text: string): boolean {
  // oxlint-disable-next-line no-control-regex
  return /[\u0000-\u001F\u007F]/u.test(text)
}
