/** Reading what platforms answer: it may be anything, and nobody here decides its form. */

/** An id, which one platform writes as a text and the next as a number, where it fits the pattern. */
export function idText(value: unknown, pattern: RegExp): string | undefined {
  const text = typeof value === 'number' ? String(value) : value
  return typeof text === 'string' && pattern.test(text) ? text : undefined
}

/** What a platform says about a failure, as long as a sentence may be. */
export function messageText(...candidates: unknown[]): string {
  const message = candidates.find((text) => typeof text === 'string' && text !== '')
  return typeof message === 'string' ? message.slice(0, 500) : ''
}
