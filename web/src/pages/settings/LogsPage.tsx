import { useSyncExternalStore } from 'react'
import { getSessionToken, onSessionChange } from '../../session/session-store.ts'
import { PlaceholderPage } from '../PlaceholderPage.tsx'
import { OperationLogsView } from './OperationLogsView.tsx'

/** Two faces: what was done in the account, and what went wrong. */
export function LogsPage({ kind }: { kind: 'op' | 'err' }) {
  const token = useSyncExternalStore(onSessionChange, getSessionToken)
  if (kind === 'err') return <PlaceholderPage />
  return <OperationLogsView key={token} token={token} />
}
