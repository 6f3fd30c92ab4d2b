import { useInsertionEffect, useRef, useState } from 'react'
import { errorMessage } from '../../api/replies.ts'
import { sessionSignal, stepsUntil, type Step } from '../../session/session-scope.ts'

/**
 * What a click starts. Every wait goes through `step`, so nothing goes on once page or user has
 * changed. A text that it returns is the message of its success; to fail with a text, throw it.
 */
export type Action = (step: Step, signal: AbortSignal) => Promise<string | void>

export const NO_MESSAGE = { text: '', ok: true }

/** Runs actions one at a time: a second click in the same moment does nothing. */
export function useAction() {
  const mounted = useRef(AbortSignal.abort())
  const taken = useRef(false)
  const [running, setRunning] = useState<string>()
  const [message, setMessage] = useState(NO_MESSAGE)

  // Stands before any effect can start an action, and outlasts a Suspense fallback.
  useInsertionEffect(() => {
    const leaving = new AbortController()
    mounted.current = leaving.signal
    return () => leaving.abort()
  }, [])

  /** Never fails. `failure` is shown when the failure has no words of its own for the user. */
  const run = async (failure: string, action: Action, name = ''): Promise<void> => {
    if (taken.current || mounted.current.aborted) return
    const signal = AbortSignal.any([mounted.current, sessionSignal()])
    taken.current = true
    setRunning(name)
    setMessage(NO_MESSAGE)
    try {
      const text = await action(stepsUntil(signal), signal)
      if (text) setMessage({ text, ok: true })
    } catch (cause) {
      // Only a cut-off is silent: a sign-in changes the session itself and may still have to fail.
      if (cause !== signal.reason) setMessage({ text: errorMessage(cause, failure), ok: false })
    } finally {
      taken.current = false
      setRunning(undefined)
    }
  }

  return {
    run,
    busy: running !== undefined,
    /** The name given to the action that runs, for the one button that shows it. */
    running,
    /** How the last action ended, as `InlineMessage` takes it. */
    message,
    /** The message, if it is that of a failure. */
    error: message.ok ? '' : message.text,
    dismiss: () => setMessage(NO_MESSAGE),
  }
}
