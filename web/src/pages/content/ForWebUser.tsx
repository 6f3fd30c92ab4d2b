import { Fragment, type ReactNode } from 'react'
import { getSessionUser } from '../../session/session-store.ts'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'

/** Shows its page to web users only, and builds it anew for every sign-in. */
export function ForWebUser({ refusal, children }: { refusal: string; children: ReactNode }) {
  const identity = useSessionIdentity()
  if (getSessionUser()?.role !== 'user') return <InlineMessage ok={false} text={refusal} />
  return <Fragment key={identity}>{children}</Fragment>
}
