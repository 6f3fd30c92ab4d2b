import { useEffect } from 'react'
import type { MonitorFacet } from '#bridge/monitor-channel.ts'
import { withDeadline } from '../../domain/time/deadline.ts'
import { desktopBridge } from '../../session/bridge.ts'
import { clientToken, onSessionChange } from '../../session/session-store.ts'

const SCHEDULE_INTERVAL_MS = 30_000
/** A lost answer must not keep the next question from being asked. */
const ANSWER_LIMIT_MS = 50_000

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
    await withDeadline(ANSWER_LIMIT_MS, () => monitor.scheduleStatus(token, '')).catch(() => {})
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
