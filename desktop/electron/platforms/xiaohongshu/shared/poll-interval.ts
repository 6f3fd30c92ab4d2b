import { sleep } from '../../../core/timers.ts'

export const POLL_MS = 350
const MAX_POLL_MS = 1000

/** The rest between two looks: at most a second, and no longer than the wait has left. */
export function restBetweenPolls(
  pollMs: number,
  leftMs: number,
  signal?: AbortSignal,
): Promise<void> {
  return sleep(Math.max(1, Math.min(pollMs, MAX_POLL_MS, leftMs)), signal)
}
