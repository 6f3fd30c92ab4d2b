/**
 * For one protocol command around the publish click: as long as any page command may take. It only ends
 * a hang, and whatever it cuts short on a slow computer leaves a note uncertain.
 */
export const COMMAND_LIMIT_MS = 5000

/** A given span in whole milliseconds from 1 to `maxMs`; the usual one for what is no number. */
export function limitedMs(givenMs: number | undefined, usualMs: number, maxMs = usualMs): number {
  if (givenMs === undefined || !Number.isFinite(givenMs)) return usualMs
  return Math.min(Math.max(Math.floor(givenMs), 1), maxMs)
}
