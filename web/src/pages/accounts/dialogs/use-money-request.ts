import { useState } from 'react'
import { mayHaveHappened } from '../../../api/write-outcome.ts'
import { asObject } from '../../../contracts/readers.ts'
import { checkRequestId } from '../../../domain/request-id.ts'
import { currentOwner } from '../../../session/owner.ts'
import { KeptRequests } from '../../../session/kept-requests.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'

type Unanswered = Readonly<Record<string, string>>

/**
 * The money that an account has sent and got no answer for: request ids by what was to happen. They
 * outlast the page and a reload.
 */
export function useUnansweredMoney() {
  const storageKey = `vyr-unanswered-money:${currentOwner().userId}`
  const stored = new KeptRequests(storageKey, readUnanswered)
  const read = () => stored.read() ?? {}
  const [unanswered, show] = useState(read)

  // Both go by what is stored now: an answer may come long after its page was left for another.
  const keep = (signature: string, requestId: string) => {
    stored.keep({ ...read(), [signature]: requestId })
    show(read())
  }
  const forget = (...ids: readonly (string | undefined)[]) => {
    stored.settle(Object.fromEntries(Object.entries(read()).filter(([, id]) => !ids.includes(id))))
    show(read())
  }
  return { unanswered, keep, forget }
}

function readUnanswered(stored: unknown): Unanswered {
  const entries = Object.entries(asObject(stored))
  return Object.fromEntries(entries.map(([movement, id]) => [movement, checkRequestId(id)]))
}

export type UnansweredMoney = ReturnType<typeof useUnansweredMoney>

/**
 * Moves money as a dialog says it now: `movement` is what to do with which account, `details` the rest.
 * As long as nobody knows what became of such a request, the same again is the same request, also after
 * another amount in between, or in a dialog opened anew.
 */
export function useMoneyRequest(
  { unanswered, keep, forget }: UnansweredMoney,
  movement: string,
  details: readonly unknown[],
) {
  const { keyFor } = useRequestKey()
  const signature = `${movement} ${JSON.stringify(details)}`
  const earlier = unanswered[signature]
  const doubtful = Object.keys(unanswered)
    .filter((one) => one.startsWith(`${movement} `))
    .map((one) => unanswered[one])

  const sendNow = async <T>(post: (requestId: string) => Promise<T>): Promise<T> => {
    const requestId = earlier ?? keyFor(signature)
    // Before the answer, because the dialog can be left while it is awaited.
    keep(signature, requestId)
    try {
      const reply = await post(requestId)
      // Also of the amounts before: the user has decided on what the balance was by then.
      forget(requestId, ...doubtful)
      return reply
    } catch (failure) {
      // Once in doubt, a refusal may only be about the repetition.
      if (!earlier && !mayHaveHappened(failure)) forget(requestId)
      throw failure
    }
  }
  const send = <T>(step: Step, post: (requestId: string) => Promise<T>) => step(() => sendNow(post))

  const other = doubtful.length > 0 ? ('other' as const) : undefined
  return { send, doubt: earlier ? ('same' as const) : other }
}
