import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { ErrorLogsView } from './ErrorLogsView.tsx'
import { OperationLogsView } from './OperationLogsView.tsx'

/** Two faces: what was done in the account, and what went wrong. */
export function LogsPage({ kind }: { kind: 'op' | 'err' }) {
  const identity = useSessionIdentity()
  if (kind === 'err') return <ErrorLogsView key={identity} />
  return <OperationLogsView key={identity} />
}
