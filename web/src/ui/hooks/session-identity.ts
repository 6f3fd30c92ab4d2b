import { useSyncExternalStore } from 'react'
import { sessionIdentity, sessionSignal } from '../../session/session-scope.ts'
import { onSessionChange } from '../../session/session-store.ts'

/** The key of a view whose state belongs to one account. Workspace and studio do that for their pages. */
export function useSessionIdentity(): string {
  return useSyncExternalStore(onSessionChange, sessionIdentity)
}

/** Aborted when the session ends; the component then renders with the next one's. */
export function useSessionSignal(): AbortSignal {
  return useSyncExternalStore(onSessionChange, sessionSignal)
}
