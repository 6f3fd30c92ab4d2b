import { setTimeout as sleep } from 'node:timers/promises'

/** A busy machine takes its time; a fault stays one. */
const LIMIT_MS = 30_000
const SHORTEST_PAUSE_MS = 20
/** A look passes through host, browser and page; in a long wait they have better things to do. */
const LONGEST_PAUSE_MS = 120

/** A part of a text, or an expression that it matches. */
export type Pattern = string | RegExp

/** Asked when the time is up, so that it can tell what was seen last. */
type Subject = string | (() => string)

/** Looks again and again until something is found, and fails with what it waited for. */
export async function waitFor<T>(
  subject: Subject,
  look: () => T | undefined | false | Promise<T | undefined | false>,
  limitMs = LIMIT_MS,
): Promise<T> {
  const ended = new AbortController()
  const search = async (): Promise<T> => {
    for (let pauseMs = SHORTEST_PAUSE_MS; ; pauseMs = Math.min(pauseMs * 1.1, LONGEST_PAUSE_MS)) {
      const found = await look()
      if (found !== undefined && found !== false) return found
      await sleep(pauseMs, undefined, { signal: ended.signal })
    }
  }
  return inTime(subject, search(), limitMs).finally(() => ended.abort())
}

/** Waits for work that might never end, and fails with what it waited for. */
export async function inTime<T>(
  subject: Subject,
  work: Promise<T>,
  limitMs = LIMIT_MS,
): Promise<T> {
  // Made now, so that its stack leads to the line of the test.
  const failure = new Error()
  const ended = new AbortController()
  const timeUp = sleep(limitMs, undefined, { signal: ended.signal }).then(() => {
    const what = typeof subject === 'string' ? subject : subject()
    throw new Error(`Waited ${limitMs / 1000} s in vain for ${what}`, { cause: failure })
  })
  return Promise.race([work, timeUp]).finally(() => ended.abort())
}

export function matches(text: string, pattern: Pattern = ''): boolean {
  return typeof pattern === 'string' ? text.includes(pattern) : pattern.test(text)
}
