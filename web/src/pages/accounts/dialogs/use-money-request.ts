import { mayHaveHappened } from '../../../api/write-outcome.ts'
import { asObject } from '../../../contracts/readers.ts'
import { checkRequestId } from '../../../domain/request-id.ts'
import { currentOwner } from '../../../session/owner.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { useStoredDraft } from '../../../ui/hooks/use-stored-draft.ts'

type Unanswered = Readonly<Record<string, string>>

/**
 * The money that an account has sent and got no answer for: request ids by what was to happen. They
 * outlast the page and a reload.
 */
export function useUnansweredMoney() {
  const stored = useStoredDraft<Unanswered>(
    `vyr-unanswered-money:${currentOwner().userId}`,
    (value) =>
      Object.fromEntries(
        Object.entries(asObject(value)).map(([movement, id]) => [movement, checkRequestId(id)]),
      ),
  )
  return [stored.draft, stored.update] as const
}

export type UnansweredMoney = ReturnType<typeof useUnansweredMoney>

/**
 * Moves money as a dialog says it now: `movement` is what to do with which account, `details` the rest.
 * As long as nobody knows what became of such a request, the same again is the same request, also after
 * another amount in between, or in a dialog opened anew.
 */
export function useMoneyRequest(
  [unanswered, changeUnanswered]: UnansweredMoney,
  movement: string,
  details: readonly unknown[],
) {
  const { keyFor } = useRequestKey()
  const signature = `${movement} ${JSON.stringify(details)}`
  const earlier = unanswered[signature]
  const isUnsure = Object.keys(unanswered).some((one) => one.startsWith(`${movement} `))
  const forget = (beginning: string) =>
    changeUnanswered((all) =>
      Object.fromEntries(Object.entries(all).filter(([one]) => !one.startsWith(beginning))),
    )

  const sendNow = async <T>(post: (requestId: string) => Promise<T>): Promise<T> => {
    const requestId = earlier ?? keyFor(signature)
    // Before the answer, because the dialog can be left while it is awaited.
    changeUnanswered((others) => ({ ...others, [signature]: requestId }))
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
