import { useEffect, useEffectEvent, useRef } from 'react'
import { stepsUntil, type Step } from '../../../../session/session-scope.ts'
import { LOOK_LIMIT_MS, usePolling } from '../../../../ui/hooks/use-polling.ts'

const POLL_MS = 1500

/** Follows a login. It also looks as soon as the user comes back from the login window. */
export function useLoginPoll(
  enabled: boolean,
  look: (step: Step) => Promise<void>,
  onFailure: (failure: unknown) => void,
): void {
  const looking = useRef(false)
  const lookAlone = async (step: Step) => {
    if (looking.current) return
    looking.current = true
    try {
      await look(step)
    } finally {
      looking.current = false
    }
  }
  usePolling(lookAlone, { everyMs: POLL_MS, enabled, onFailure })

  const lookNow = useEffectEvent((stopped: AbortSignal) => {
    if (document.hidden) return
    const signal = AbortSignal.any([stopped, AbortSignal.timeout(LOOK_LIMIT_MS)])
    // The next timed look meets the same failure, and reports it.
    lookAlone(stepsUntil(signal)).catch(() => undefined)
  })
  useEffect(() => {
    if (!enabled) return
    const stopping = new AbortController()
    const { signal } = stopping
    window.addEventListener('focus', () => lookNow(signal), { signal })
    document.addEventListener('visibilitychange', () => lookNow(signal), { signal })
    return () => stopping.abort()
  }, [enabled])
}
