import { getSessionUser } from '../../session/session-store.ts'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { DesktopMonitorExecutor } from './executor/DesktopMonitorExecutor.tsx'
import { MonitorLibraryView } from './library/MonitorLibraryView.tsx'

/** A client runs monitoring jobs on this computer; everybody else orders them. */
export function MonitorPage() {
  const identity = useSessionIdentity()
  const View = getSessionUser()?.role === 'client' ? DesktopMonitorExecutor : MonitorLibraryView
  return <View key={identity} />
}
