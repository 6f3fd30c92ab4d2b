/**
 * What the guards have in common that let clicks through in a fixed editor. Every command evaluates its code
 * anew, so a guard's state lives in a global of the isolated world, out of the platform's sight, and ends
 * with the document.
 */
import type { Intent } from '../common-commands.ts'
import { guardEvents, type GuardedEvents } from './guarded-events.ts'

export interface ReviewState<Input> {
  expected: Input
  submitted: Intent | null
}

export function findReview(global: string): ReviewState<unknown> | undefined {
  return (globalThis as Record<string, unknown>)[global] as ReviewState<unknown> | undefined
}

export function beginReview(
  global: string,
  state: ReviewState<unknown>,
  guard: Pick<GuardedEvents, 'judge' | 'stepOf'>,
): void {
  Object.assign(globalThis, { [global]: state })
  const hasPassed = () => Boolean(state.submitted?.nonce)
  guardEvents({ ...guard, types: ['click', 'submit'], hasPassed })
}

/** The answer of `intent` in a document that was loaded after the guard's. */
export const UNGUARDED: Intent = { nonce: '', isUnguarded: true }
