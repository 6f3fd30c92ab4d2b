import { useRef, useState } from 'react'
import { errorMessage } from '../api/replies.ts'

/**
 * Runs what a click starts, one action at a time: a second click in the same moment does nothing.
 * `error` holds the failure of the last one, in its own words or else in those given.
 */
export function useAction() {
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  const run = async (failure: string, action: () => Promise<void>): Promise<void> => {
    if (running.current) return
    running.current = true
    setBusy(true)
    setError('')
    try {
      await action()
    } catch (cause) {
      setError(errorMessage(cause, failure))
    } finally {
      running.current = false
      setBusy(false)
    }
  }

  return { busy, error, run, clearError: () => setError('') }
}
