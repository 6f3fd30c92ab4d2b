import { useRef } from 'react'
import { newRequestId } from '../../domain/request-id.ts'

interface RequestKey {
  /** The same id for as long as the signature, the request's content as text, stays the same. */
  keyFor: (signature: string) => string
  /** The request went through: the next one is new, also with the same content. */
  done: () => void
}

/** For a write that keeps no attempt: pressing again after a failure repeats the same request. */
export function useRequestKey(): RequestKey {
  const held = useRef<{ signature: string; key: string }>(undefined)
  return {
    keyFor: (signature) => {
      if (held.current?.signature !== signature) held.current = { signature, key: newRequestId() }
      return held.current.key
    },
    done: () => {
      held.current = undefined
    },
  }
}
