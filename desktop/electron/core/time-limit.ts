import { sleep } from './timers.ts'

/**
 * Waits for work as long as the limit allows and the signal doesn't abort; what fails first counts. The
 * work itself goes on. A time-out is named "TimeoutError".
 */
export async function within<T>(
  limitMs: number,
  signal: AbortSignal,
  work: Promise<T>,
): Promise<T> {
  const settled = new AbortController()
  const timeUp = sleep(limitMs, AbortSignal.any([signal, settled.signal])).then(() => {
    throw new DOMException('The time is up', 'TimeoutError')
  })
  return Promise.race([work, timeUp]).finally(() => settled.abort())
}

/** Whether `within` gave up on the work, or a `deadline` has passed. */
export function isTimeUp(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'TimeoutError'
}
