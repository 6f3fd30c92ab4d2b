import { setTimeout as wait } from 'node:timers/promises'

/**
 * Timers of background work. None of them keeps the process alive on its own, and each returns the
 * function that stops it.
 */

export function every(intervalMs: number, work: () => void): () => void {
  const timer = setInterval(work, intervalMs)
  timer.unref()
  return () => clearInterval(timer)
}

export function after(delayMs: number, work: () => void): () => void {
  const timer = setTimeout(work, delayMs)
  timer.unref()
  return () => clearTimeout(timer)
}

/** Rejects with the signal's reason when it aborts first. */
export async function sleep(durationMs: number, signal?: AbortSignal): Promise<void> {
  try {
    await wait(durationMs, undefined, { ref: false, signal })
  } catch (error) {
    signal?.throwIfAborted()
    throw error
  }
}

export interface Polling {
  limitMs: number
  everyMs: number
  signal?: AbortSignal | undefined
  /** The clock that the limit counts by. One may stand still while a person is waited for. */
  now?: () => number
}

/** Asks until there is an answer, and gives up with undefined when the time is up. */
export async function poll<T>(
  { limitMs, everyMs, signal, now = Date.now }: Polling,
  ask: () => Promise<T | false | null | undefined>,
): Promise<T | undefined> {
  const end = now() + limitMs
  while (now() < end) {
    signal?.throwIfAborted()
    const answer = await ask()
    if (answer) return answer
    await sleep(everyMs, signal)
  }
  return undefined
}

/**
 * A signal that aborts when the time is up or one of the others aborts. Its reason tells which: the
 * time-out's is named "TimeoutError".
 */
export function deadline(durationMs: number, ...signals: (AbortSignal | undefined)[]): AbortSignal {
  // The runtime's own time-out signal may be collected as garbage before its time.
  const expiry = new AbortController()
  after(durationMs, () => expiry.abort(new DOMException('The time is up', 'TimeoutError')))
  return AbortSignal.any([expiry.signal, ...signals.filter((signal) => signal !== undefined)])
}
