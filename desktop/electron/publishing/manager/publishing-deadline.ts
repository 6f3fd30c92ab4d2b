import { after } from '../../core/timers.ts'
import type { ActiveDeadline, RuntimeContext } from '../adapter-contract.ts'
import { PUBLISHING_EXTERNAL_WAIT_MS } from '../window/wait-policy.ts'

export interface PublishingDeadlineOptions {
  now?: () => number
  /** All pauses together may add this much; then the execution ends, paused or not. */
  maxWaitMs?: number
}

/**
 * Limits an execution by the time that it works, not by the time that it waits for others. Its signal
 * aborts with the caller's, or with a "TimeoutError" when the time is up.
 */
export function createPublishingDeadline(
  outerSignal: AbortSignal | undefined,
  timeoutMs: number,
  runtimeContext?: RuntimeContext,
  {
    now: wallClock = Date.now,
    maxWaitMs = PUBLISHING_EXTERNAL_WAIT_MS,
  }: PublishingDeadlineOptions = {},
): ActiveDeadline {
  const endsAt = wallClock() + timeoutMs
  const expiry = new AbortController()
  const reasons = new Set<string>()
  let pausedAt: number | undefined
  let pausedMs = 0
  let disposed = false
  let stopTimer: (() => void) | undefined

  const now = (): number => (pausedAt ?? wallClock()) - pausedMs

  function arm(): void {
    stopTimer?.()
    if (disposed || expiry.signal.aborted) return
    const activeRestMs = reasons.size > 0 ? Infinity : endsAt - now()
    const restMs = Math.min(activeRestMs, endsAt + maxWaitMs - wallClock())
    if (restMs > 0) stopTimer = after(restMs, arm)
    else expiry.abort(new DOMException('Publishing wait expired', 'TimeoutError'))
  }

  function pause(reason: string, value: boolean): void {
    if (value) reasons.add(reason)
    else reasons.delete(reason)
    if (reasons.size > 0) {
      pausedAt ??= wallClock()
    } else if (pausedAt !== undefined) {
      pausedMs += wallClock() - pausedAt
      pausedAt = undefined
    }
    arm()
  }

  function dispose(): void {
    disposed = true
    stopTimer?.()
    outerSignal?.removeEventListener('abort', dispose)
  }

  const signal = outerSignal ? AbortSignal.any([outerSignal, expiry.signal]) : expiry.signal
  const deadline = { signal, now, pause, dispose }
  outerSignal?.addEventListener('abort', dispose)
  runtimeContext?.registerDeadline?.(deadline)
  if (outerSignal?.aborted) dispose()
  else arm()
  return deadline
}
