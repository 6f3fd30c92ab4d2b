import { desktopBridge } from '../session/bridge.ts'
import { clientToken } from '../session/session-store.ts'

const RETRY_MS = 30_000

let newestAttempt = 0
let retry: ReturnType<typeof setTimeout> | undefined

/**
 * Tells the host who is signed in here. This is also what starts its heartbeat and its control
 * channel, so a failed attempt is repeated until it succeeds or the session changes.
 */
export async function attachDiagnostics(): Promise<void> {
  stopAttaching()
  const attempt = newestAttempt
  const token = clientToken()
  const diagnostics = desktopBridge()?.diagnostics
  if (!diagnostics || !token) return
  const isAttached = await diagnostics.attach(token).then(
    ({ ok }) => ok,
    () => false,
  )
  if (isAttached || attempt !== newestAttempt || token !== clientToken()) return
  retry = setTimeout(attachDiagnostics, RETRY_MS)
}

export function stopAttaching(): void {
  newestAttempt += 1
  clearTimeout(retry)
}
