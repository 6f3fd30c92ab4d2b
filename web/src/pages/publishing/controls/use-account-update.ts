import { useEffect, useEffectEvent } from 'react'
import { onSessionChange } from '../../../session/session-store.ts'

/** Calls back when this tab has stored the signed-in account anew, also if it is still the same. */
export function useAccountUpdate(onUpdate: () => void): void {
  const notify = useEffectEvent(onUpdate)
  useEffect(
    () =>
      onSessionChange((why) => {
        if (why !== 'storage') notify()
      }),
    [],
  )
}
