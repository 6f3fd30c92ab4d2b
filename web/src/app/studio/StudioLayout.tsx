import { useEffect, useReducer } from 'react'
import { Navigate } from 'react-router'
import { landingRoute } from '../../contracts/accounts/user-record.ts'
import { sessionIdentity } from '../../session/session-scope.ts'
import { getSessionToken, getSessionUser, onSessionChange } from '../../session/session-store.ts'
import { StudioLanding } from './StudioLanding.tsx'
import { StudioWorkspace } from './StudioWorkspace.tsx'
import './studio.css'

/** The frame of the image-text studio, which stands outside the workspace and is for web users. */
export function StudioShell() {
  // The session store is the state; a change in any window may open or close the studio.
  const [, render] = useReducer((count: number) => count + 1, 0)
  useEffect(() => onSessionChange(render), [])

  const user = getSessionToken() ? getSessionUser() : undefined
  if (!user) return <StudioLanding />
  if (user.role !== 'user') return <Navigate to={landingRoute(user.role)} replace />
  return <StudioWorkspace key={sessionIdentity()} user={user} />
}
