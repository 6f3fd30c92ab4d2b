import type { ReactNode } from 'react'
import { Navigate, useLocation } from 'react-router'
import { landingRoute } from '../../contracts/accounts/user-record.ts'
import { getSessionToken, getSessionUser } from '../../session/session-store.ts'
import { canOpenPage } from './access.ts'

/** Lets a workspace page show only to a signed-in user who may open it. */
export function RequireSession({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const user = getSessionToken() ? getSessionUser() : undefined
  // The sign-in page returns to the page that was asked for.
  if (!user) return <Navigate to="/login" replace state={{ from: pathname }} />
  if (!canOpenPage(pathname, user)) return <Navigate to={landingRoute(user.role)} replace />
  return children
}
