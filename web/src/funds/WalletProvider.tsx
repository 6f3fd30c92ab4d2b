import { Fragment, useEffect, useState, type ReactNode } from 'react'
import { Navigate } from 'react-router'
import { currentOwner } from '../session/owner.ts'
import { getSessionUser, onSessionChange } from '../session/session-store.ts'

/**
 * Stands around everything that belongs to one signed-in owner: another owner or role and every
 * reset of the session mount it afresh. Without an owner it leads to the sign-in page.
 */
export function WalletProvider({ children }: { children: ReactNode }) {
  const [owner, setOwner] = useState(ownerKey)
  const [resets, setResets] = useState(0)

  useEffect(
    () =>
      onSessionChange((why) => {
        if (why === 'reset') setResets((count) => count + 1)
        setOwner(ownerKey())
      }),
    [],
  )

  if (!owner) return <Navigate to="/login" replace />
  return <Fragment key={`${resets} ${owner}`}>{children}</Fragment>
}

function ownerKey(): string | undefined {
  const { userId, token } = currentOwner()
  return userId && token ? JSON.stringify([userId, token, getSessionUser()?.role]) : undefined
}
