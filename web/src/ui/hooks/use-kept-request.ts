import { useRef, useState } from 'react'
import { runAttempt, type Attempt } from '../../api/attempt.ts'
import { ApiError } from '../../api/request.ts'
import { mayHaveHappened } from '../../api/write-outcome.ts'
import { asObject } from '../../contracts/readers.ts'
import { checkRequestId, newRequestId } from '../../domain/request-id.ts'
import { currentOwner } from '../../session/owner.ts'
import { KeptRequests } from '../../session/kept-requests.ts'
import type { Step } from '../../session/session-scope.ts'

interface KeptRequest<C> extends Attempt {
  content: C
}

/**
 * For a form whose request is paid and can't be read back. As long as nobody knows what became of the
 * last one, it can only be sent again as it was. It is kept with its content, so that also holds for
 * whoever leaves the page or reloads the window. `name` tells the forms of an account apart.
 */
export function useKeptRequest<C>(name: string, readContent: (stored: unknown) => C) {
  const storageKey = `vyr-kept-request:${currentOwner().userId}:${name}`
  const stored = new KeptRequests<KeptRequest<C>>(storageKey, (value) => {
    const { key, content } = asObject(value)
    return { key: checkRequestId(key), content: readContent(content) }
  })
  const [shown, show] = useState(() => stored.read())
  // For a press that has waited since its render.
  const latest = useRef(shown)

  const keep = (request: KeptRequest<C> | undefined) => {
    if (request) stored.keep(request)
    else stored.settle()
    latest.current = request
    show(request)
  }
  const forget = () => keep(undefined)

  /** Sends this content, or the kept request in its place. */
  const send = async <S>(
    step: Step,
    content: C,
    post: (content: C, key: string) => Promise<S>,
  ): Promise<S> => {
    const kept = latest.current
    try {
      return await runAttempt(step, kept ?? { key: newRequestId(), content }, 'send', {
        keep,
        send: (request) => post(request.content, request.key),
        isPending: () => false,
      })
    } catch (failure) {
      // Turned away at the door, as for too many requests: the first one has done nothing yet.
      if (!kept && failure instanceof ApiError && !mayHaveHappened(failure)) forget()
      throw failure
    }
  }

  return {
    /** What was sent without an answer, or is being sent. The form shows it, and takes no changes. */
    open: shown?.content,
    send,
    /** The user has looked for the outcome themselves, or doesn't want it any more. */
    forget,
  }
}
