import { useEffect, useEffectEvent, useRef } from 'react'
import type { AuthOperationSnapshot } from '#bridge/platform-auth-channel.ts'
import { defaultAccountName } from './account-names.ts'
import type { ListedAccounts } from '../use-listed-accounts.ts'
import type { PlatformAuth } from './use-platform-auth.ts'

interface Reactions {
  /** A login is under way, and it is known whether its account is listed. */
  onActive: (operation: AuthOperationSnapshot) => void
  /** Once for each login. */
  onCompleted: (operation: AuthOperationSnapshot) => void
}

/** Carries a login on by itself: as soon as the user has signed in, it is named and completed. */
export function useLoginProgress(auth: PlatformAuth, list: ListedAccounts, on: Reactions): void {
  const taken = useRef(new Set<string>())

  const follow = useEffectEvent(() => {
    const { operation } = auth
    if (!operation) return
    const isFirstTime = (what: string) => {
      const key = `${what} ${operation.operationId}`
      return !taken.current.has(key) && Boolean(taken.current.add(key))
    }
    if (operation.status === 'completed' && isFirstTime('announce')) on.onCompleted(operation)
    // Without the lists a refreshed account would lose its name, and a new one take another's.
    if (!auth.isAuthorising || list.loading) return
    if (isFirstTime(`show ${operation.status}`)) on.onActive(operation)
    if (operation.status === 'ready' && !auth.busy && isFirstTime('complete')) {
      const known = list.isReady ? list.accounts : [...list.credentials, ...list.bound]
      void auth.complete(defaultAccountName(known, operation))
    }
  })
  useEffect(() => follow())
}
