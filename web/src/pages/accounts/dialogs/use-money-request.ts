import { useState } from 'react'
import { isUnanswered, mayHaveHappened } from '../../../api/write-outcome.ts'
import { asObject } from '../../../contracts/readers.ts'
import { checkRequestId } from '../../../domain/request-id.ts'
import { currentOwner } from '../../../session/owner.ts'
import { KeptRequests } from '../../../session/kept-requests.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'

/** Request ids without an answer, by what was to happen. */
type Unanswered = Readonly<Record<string, string>>

type News =
  /** The next press repeats a request whose outcome is open. */
  | 'repetition'
  /** It doesn't, but there is such a request. */
  | 'doubt'
  /** The last press has settled one of an earlier dialog, which has moved money once. */
  | 'settled'

/**
 * Moves money as a dialog says it now: `movement` is what to do with which account, `details` the rest.
 * Until the user has seen what became of such a request, the same again is the same request, also after
 * another amount in between, in a dialog opened anew, or after a reload.
 */
export function useMoneyRequest(movement: string, details: readonly unknown[]) {
  const stored = new KeptRequests(`vyr-unanswered-money:${currentOwner().userId}`, readUnanswered)
  const read = () => stored.read() ?? {}
  const forget = (...ids: readonly (string | undefined)[]) =>
    stored.settle(Object.fromEntries(Object.entries(read()).filter(([, id]) => !ids.includes(id))))

  /** What this dialog has sent last, other than a repetition. */
  const [ownId, setOwnId] = useState('')
  /** What became of the last press. It is unanswered from the start. */
  const [last, setLast] = useState<'unanswered' | 'settled'>()
  const { keyFor, done } = useRequestKey()

  const unanswered = read()
  const signature = `${movement} ${JSON.stringify(details)}`
  const earlier = unanswered[signature]
  const doubtful = Object.keys(unanswered)
    .filter((one) => one.startsWith(`${movement} `))
    .map((one) => unanswered[one])

  /**
   * Answers whether this was the money that the user means now. Otherwise it was that of an earlier
   * dialog, and only now it is known that it has moved once.
   */
  const send = async (step: Step, post: (requestId: string) => Promise<unknown>) => {
    const requestId = earlier ?? keyFor(signature)
    const isMeant = !earlier || earlier === ownId
    stored.keep({ ...read(), [signature]: requestId })
    if (!earlier) setOwnId(requestId)
    setLast('unanswered')
    const postNow = async () => {
      try {
        await post(requestId)
      } catch (failure) {
        setLast(isUnanswered(failure) ? 'unanswered' : undefined)
        // Once in doubt, a refusal may only be about the repetition.
        if (!earlier && !mayHaveHappened(failure)) forget(requestId)
        throw failure
      }
    }
    // Whoever has left before the answer came is told of it when they send the same again.
    await step(postNow)
    done()
    // With new money also the amounts before: the user has decided on what the balance was by then.
    forget(requestId, ...(isMeant ? doubtful : []))
    setLast(isMeant ? undefined : 'settled')
    return isMeant
  }

  const findNews = (): News | undefined => {
    // The dialog tells of that itself.
    if (last === 'unanswered') return
    if (earlier) return 'repetition'
    return last ?? (doubtful.length > 0 ? 'doubt' : undefined)
  }
  return {
    send,
    isRepetition: earlier !== undefined,
    /** What the user has to know before the next press, besides a failure. */
    news: findNews(),
  }
}

export type MoneyRequest = ReturnType<typeof useMoneyRequest>

function readUnanswered(stored: unknown): Unanswered {
  const entries = Object.entries(asObject(stored))
  return Object.fromEntries(entries.map(([movement, id]) => [movement, checkRequestId(id)]))
}
