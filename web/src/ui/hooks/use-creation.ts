import { useRef } from 'react'
import { isDefiniteRefusal, mayHaveHappened, noteWriteFailure } from '../../api/write-outcome.ts'
import type { Step } from '../../session/session-scope.ts'

export interface Creation<T> {
  send: (next: Step) => Promise<T>
  /** Reads what the service holds now, and answers what this creation has made, if it has. */
  find: () => Promise<T | undefined>
}

/**
 * For making something without a request id. When the answer is lost, what the service holds is the
 * only proof, so it is looked at before the user hears of a failure, and again before anything else is
 * sent: the first request may still arrive. Use one for each form.
 */
export function useCreation() {
  const open = useRef<() => Promise<unknown>>(undefined)

  const look = async <T>(step: Step, find: () => Promise<unknown>): Promise<T | undefined> => {
    const made = (await step(find)) as T | undefined
    if (made !== undefined) open.current = undefined
    return made
  }

  return async <T>(step: Step, { send, find }: Creation<T>): Promise<T> => {
    const earlier = open.current
    // As long as this can't be read, nothing else is sent, and the earlier outcome stays unknown.
    const made = earlier && (await look<T>(step, () => earlier().catch(stayUnknown)))
    if (made !== undefined) return made
    // Who leaves before the answer has come may begin anew.
    open.current = find
    try {
      const reply = await step(send)
      open.current = undefined
      return reply
    } catch (failure) {
      const isRefused = isDefiniteRefusal(failure)
      // "The name is taken" may well be said of what the earlier request has made meanwhile.
      if (isRefused) open.current = earlier
      const suspect = (isRefused || mayHaveHappened(failure)) && open.current
      if (!suspect) throw failure
      const found = await look<T>(step, () => suspect().catch(() => undefined))
      if (found !== undefined) return found
      throw failure
    }
  }
}

function stayUnknown(failure: unknown): never {
  noteWriteFailure(failure)
  throw failure
}
