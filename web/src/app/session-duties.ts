import type { MonitorFacet } from '#bridge/monitor-channel.ts'
import { useEffect } from 'react'
import { ConsoleApi } from '../api/index.ts'
import { parseLoginReply, requireUserRecord, type LoginReply } from '../contracts/user-record.ts'
import { desktopBridge } from '../desktop/bridge.ts'
import { currentOwner, isCurrentOwner } from '../session/owner.ts'
import {
  clientToken,
  getSessionToken,
  getSessionUser,
  onSessionChange,
  setSession,
  storeSessionUser,
} from '../session/session-store.ts'
import { requestWalletRefresh } from '../session/wallet-refresh.ts'

/** Work that keeps a session in order while the workspace is open. None of it reports failures. */

const SCHEDULE_INTERVAL_MS = 30_000

/** By token, so that two openings of the workspace share one exchange. */
const resumes = new Map<string, Promise<LoginReply>>()

/** Exchanges a client's token that belongs to no computer for one that belongs to this one. */
export async function resumeDesktopSession(): Promise<void> {
  const token = getSessionToken()
  const login = desktopBridge()?.login
  if (!token || !login || getSessionUser()?.role !== 'client') return
  if (!lacksLoginDevice(token)) return
  let resume = resumes.get(token)
  if (!resume) {
    resume = login.resume(token).then(parseLoginReply)
    resumes.set(token, resume)
  }
  try {
    const reply = await resume
    if (getSessionToken() === token && getSessionUser()?.id === reply.user.id) {
      setSession(reply.token, reply.user)
    }
  } catch {
    // The old token still works. The next opening of the workspace tries again.
    resumes.delete(token)
  }
}

/** Tokens that can't be read are left as they are. */
function lacksLoginDevice(token: string): boolean {
  try {
    const payload = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    return !JSON.parse(atob(payload)).loginDeviceId
  } catch {
    return false
  }
}

/** Keeps the host's daily monitoring schedule attached to the client who is signed in. */
export function useMonitorScheduleKeepAlive(): void {
  useEffect(() => {
    const monitor = desktopBridge()?.monitor
    return monitor?.scheduleStatus && keepScheduleAttached(monitor)
  }, [])
}

function keepScheduleAttached(monitor: MonitorFacet): () => void {
  let stopped = false
  let asking = false
  let attachedToken = ''
  let detached: Promise<unknown> = Promise.resolve()

  const detach = () => {
    if (attachedToken) detached = monitor.detach().catch(() => {})
    attachedToken = ''
  }

  const attach = async () => {
    const token = clientToken()
    if (token !== attachedToken) detach()
    await detached
    // A later change of the session has started an attachment of its own.
    if (stopped || token !== clientToken()) return
    attachedToken = token
    if (!token || asking) return
    asking = true
    // Asking for the status is what attaches the schedule.
    await monitor.scheduleStatus(token, '').catch(() => {})
    asking = false
  }

  void attach()
  const timer = setInterval(attach, SCHEDULE_INTERVAL_MS)
  const stopListening = onSessionChange((why) => {
    if (why !== 'reset') void attach()
  })
  return () => {
    stopped = true
    clearInterval(timer)
    stopListening()
    detach()
  }
}

let newestRefresh = 0

/** Reads the balances and the user again, after an action that changed them. */
export async function refreshSessionUser(): Promise<void> {
  const owner = currentOwner()
  const refresh = ++newestRefresh
  if (!owner.token || !owner.userId) return
  const reset = new AbortController()
  const stopListening = onSessionChange((why) => {
    if (why === 'reset') reset.abort()
  })
  try {
    requestWalletRefresh(owner)
    const user = requireUserRecord(
      await ConsoleApi.me({ retainSession: true, signal: reset.signal }),
    )
    const stored = getSessionUser()
    const isNewest = refresh === newestRefresh && !reset.signal.aborted
    if (!isNewest || !stored || !isCurrentOwner(owner) || user.id !== owner.userId) return
    // The wallets own the balances and may have read newer ones.
    const { creditBalance, mediaBalance } = stored
    storeSessionUser({ ...user, creditBalance, mediaBalance })
  } catch {
    // The stored user stays as it was.
  } finally {
    stopListening()
  }
}
