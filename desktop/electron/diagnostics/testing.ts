import { createHash, randomBytes } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import type { HttpFetch } from '../core/http.ts'
import { BUNDLE_PART_CHARS } from './bundles/bundle-limits.ts'
import type { PageFailureBundle } from './bundles/page-bundle.ts'

/** A bundle that the service accepts, packed to about as many parts as it is asked for. */
export function pageFailureBundle(parts = 0): PageFailureBundle {
  const noise = randomBytes(parts * BUNDLE_PART_CHARS * 0.72).toString('base64')
  const raw = Buffer.from(JSON.stringify({ complete: true, documents: [noise] }))
  const packed = gzipSync(raw, { level: 1 }).toString('base64')
  const data = packed.match(new RegExp(`.{1,${BUNDLE_PART_CHARS}}`, 'gu')) ?? []
  const sha256 = createHash('sha256').update(raw).digest('hex')
  const schema = parts === 0 ? 1 : 2
  return { schema, encoding: 'gzip-base64', sha256, rawBytes: raw.length, data }
}

/** The host's transport over a fetch that knows nothing of bodies in pieces. */
export function overFetch(fetch: (url: string, init: RequestInit) => Promise<Response>): HttpFetch {
  return (url, { method, headers, body, signal } = {}) => {
    const whole = Array.isArray(body) ? Buffer.concat(body as Uint8Array[]) : body
    const reply = fetch(url, { method, headers, body: whole as RequestInit['body'], signal })
    // A request that is made in memory may lose its signal to the garbage collector.
    const givenUp = new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason as Error))
    })
    return Promise.race([reply, givenUp])
  }
}

/**
 * How often other work got its turn while a long job ran. Unlike times, that doesn't depend on how busy
 * the machine is.
 */
export async function countTurns(job: () => Promise<unknown>): Promise<number> {
  let turns = 0
  let running = true
  const count = (): void => {
    turns++
    if (running) setImmediate(count)
  }
  setImmediate(count)
  await job()
  running = false
  return turns
}
