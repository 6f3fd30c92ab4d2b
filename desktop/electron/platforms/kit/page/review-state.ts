/**
 * What all page guards have in common. Every command evaluates its code anew, so a guard's state lives
 * in a global of the isolated world, out of the platform's sight, and ends with the document.
 */
import { hostMarks } from '../../../publishing/window/page/host-marks.ts'
import type { Intent } from '../common-commands.ts'

export interface ReviewState<Input> {
  expected: Input
  submitted: Intent | null
}

export function findReview(global: string): ReviewState<unknown> | undefined {
  return (globalThis as Record<string, unknown>)[global] as ReviewState<unknown> | undefined
}

/** Keeps the state and lets `judge` see every click and submission before the page's own handlers do. */
export function beginReview(
  global: string,
  state: ReviewState<unknown>,
  judge: (event: Event) => void,
): void {
  Object.assign(globalThis, { [global]: state })
  const listener = (event: Event): void => {
    // The window has been handed to a person, who publishes as they please.
    if (hostMarks().__vyrPublishingManualMode === true) return
    try {
      judge(event)
    } catch {
      // A page that can't be judged must not publish.
      blockEvent(event)
    }
  }
  document.addEventListener('click', listener, true)
  document.addEventListener('submit', listener, true)
}

/** The answer of `intent` in a document that was loaded after the guard's. */
export const UNGUARDED: Intent = { nonce: '', isUnguarded: true }

export function blockEvent(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
