import { useSyncExternalStore } from 'react'
import { getSessionToken, getSessionUser, onSessionChange } from '../session/session-store.ts'

/**
 * A text that differs for every signed-in account. Pages key their stateful views by it, and take it
 * before a request to drop the answer when it differs afterwards.
 */
export function sessionIdentity(): string {
  const user = getSessionUser()
  return JSON.stringify([getSessionToken() ?? null, user?.id ?? null, user?.role ?? null])
}

export function useSessionIdentity(): string {
  return useSyncExternalStore(onSessionChange, sessionIdentity)
}
