/** A platform's function, the observer or the dismissal of guides, as the host's scripts are given them. */
export type PageFunction = (command: string, input: unknown) => unknown

const EXCEPTION_NAMES = [
  'Error',
  'TypeError',
  'ReferenceError',
  'SyntaxError',
  'RangeError',
  'SecurityError',
  'InvalidStateError',
  'NotAllowedError',
]

/** All that leaves the page of an error. Even its name may be a text of the page's choosing. */
export function exceptionName(error: unknown): string {
  const name = (error as { name?: unknown } | null | undefined)?.name
  return EXCEPTION_NAMES.find((known) => known === name) ?? 'Error'
}

/** Whether a guide was closed. One that resists keeps nothing from running. */
export function dismissGuide(dismiss: PageFunction, platformKey: string | undefined): boolean {
  try {
    const answer = dismiss('dismiss-guides', { platformKey }) as { dismissed: boolean }
    return answer.dismissed
  } catch {
    return false
  }
}
