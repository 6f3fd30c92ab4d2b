import { getSessionUser } from '../../../session/session-store.ts'
import { ClientDashboard } from './ClientDashboard.tsx'
import { UserDashboard } from './UserDashboard.tsx'

export function DashboardPage() {
  return getSessionUser()?.role === 'client' ? <ClientDashboard /> : <UserDashboard />
}
