import { useRef, useState } from 'react'
import { isDefiniteRefusal, isOfProxy, mayHaveHappened } from '../../api/write-outcome.ts'
import { newRequestId } from '../../domain/request-id.ts'
import type { Step } from '../../session/session-scope.ts'

interface RequestKey {
  /** Sends the request, whose content as text is the signature, under its id. */
  send: <T>(step: Step, signature: string, post: (key: string) => Promise<T>) => Promise<T>
  /** Nobody knows what became of the last one: its content must stay as it was sent. */
  isOpen: boolean
  /** The same id for as long as the signature stays the same. */
  keyFor: (signature: string) => string
  /** The request went through: the next one is new, also with the same content. */
  done: () => void
}

/**
 * For a write that keeps no attempt: pressing again after a failure repeats the same request. Other
 * content is another request, and so is a change back, which may have to undo what came between.
 */
export function useRequestKey(): RequestKey {
  const held = useRef<{ signature: string; key: string }>(undefined)
  const [isOpen, setOpen] = useState(false)

  const keyFor = (signature: string) => {
    if (held.current?.signature !== signature) held.current = { signature, key: newRequestId() }
    return held.current.key
  }
  const done = () => {
    held.current = undefined
    setOpen(false)
  }
  const send: RequestKey['send'] = async (step, signature, post) => {
    try {
      const reply = await step(() => post(keyFor(signature)))
      done()
      return reply
    } catch (failure) {
      if (mayHaveHappened(failure)) setOpen(true)
      // Had an earlier one been carried out, this one would have got its answer, unless it never arrived.
      else if (isDefiniteRefusal(failure) && !isOfProxy(failure)) setOpen(false)
      throw failure
    }
  }
  return { send, isOpen, keyFor, done }
}
