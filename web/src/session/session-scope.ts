import { untilAborted } from '../domain/time/deadline.ts'
import { getSessionToken, getSessionUser, onSessionChange } from './session-store.ts'

/**
 * One wait of a longer piece of work: `await step(() => ConsoleApi.deleteQuestion(id))`. Once the
 * work's page or user is gone it starts nothing and throws, whatever the answer was.
 *
 * An order of several requests that its user has asked for as a whole is one wait with waits of its
 * own: `await step(async (next) => …)`. Those also go on for somebody who has left the page.
 */
export type Step = <T>(start: (next: Step) => Promise<T>) => Promise<T>

/** A text that differs for every signed-in account. New balances or names don't change it. */
export function sessionIdentity(): string {
  const user = getSessionUser()
  return JSON.stringify([getSessionToken() ?? null, user?.id ?? null, user?.role ?? null])
}

let current: { identity: string; ending: AbortController } | undefined

onSessionChange((why) => (why === 'reset' ? endScope() : endScopeIfChanged()))

/** The same signal for as long as the session lasts; being signed out counts as one too. */
export function sessionSignal(): AbortSignal {
  endScopeIfChanged()
  current ??= { identity: sessionIdentity(), ending: new AbortController() }
  return current.ending.signal
}

/** Steps that end with the signal, and with the present session. */
export function stepsUntil(signal: AbortSignal): Step {
  const ending = AbortSignal.any([signal, sessionSignal()])
  const check = () => {
    // Another tab's sign-in stands in the storage a moment before its event arrives.
    endScopeIfChanged()
    ending.throwIfAborted()
  }
  const step: Step = async (start) => {
    check()
    try {
      return await untilAborted(start(step), ending)
    } finally {
      check()
    }
  }
  return step
}

function endScopeIfChanged(): void {
  if (current && current.identity !== sessionIdentity()) endScope()
}

function endScope(): void {
  const ended = current
  current = undefined
  ended?.ending.abort()
}
