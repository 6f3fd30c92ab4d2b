import { useState } from 'react'
import { mayHaveHappened } from '../../../api/write-outcome.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'

/** The money that a page has sent and got no answer for: request ids by what was to happen. */
export const useUnansweredMoney = () => useState<Readonly<Record<string, string>>>({})

export type UnansweredMoney = ReturnType<typeof useUnansweredMoney>

/**
 * Moves money as a dialog says it now: `movement` is what to do with which account, `details` the rest.
 * As long as nobody knows what became of such a request, the same again is the same request, also after
 * another amount in between, or in a dialog opened anew.
 */
export function useMoneyRequest(
  [unanswered, setUnanswered]: UnansweredMoney,
  movement: string,
  details: readonly unknown[],
) {
  const { keyFor } = useRequestKey()
  const signature = `${movement} ${JSON.stringify(details)}`
  const earlier = unanswered[signature]
  const isUnsure = Object.keys(unanswered).some((one) => one.startsWith(`${movement} `))
  const forget = (beginning: string) =>
    setUnanswered((all) =>
      Object.fromEntries(Object.entries(all).filter(([one]) => !one.startsWith(beginning))),
    )

  const sendNow = async <T>(post: (requestId: string) => Promise<T>): Promise<T> => {
    const requestId = earlier ?? keyFor(signature)
    // Before the answer, because the dialog can be left while it is awaited.
    setUnanswered((others) => ({ ...others, [signature]: requestId }))
    try {
      const reply = await post(requestId)
      // Also of another amount: the user has decided on what the balance was by then.
      forget(`${movement} `)
      return reply
    } catch (failure) {
      // Once in doubt, a refusal may only be about the repetition.
      if (!earlier && !mayHaveHappened(failure)) forget(signature)
      throw failure
    }
  }
  const send = <T>(step: Step, post: (requestId: string) => Promise<T>) => step(() => sendNow(post))

  return { send, doubt: earlier ? ('same' as const) : isUnsure ? ('other' as const) : undefined }
}
