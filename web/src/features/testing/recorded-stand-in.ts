import { onTestFinished, vi } from 'vitest'
import { cleanup } from 'vitest-browser-react'
import { startStandIn } from '../../api/testing/stand-in.ts'

/** A new stand-in of the service that keeps what it is sent, and goes when the test ends. */
export function recordedStandIn(clock?: () => number) {
  const requests: Request[] = []
  const service = startStandIn({ clock, onRequest: (request) => requests.push(request) })
  onTestFinished(async () => {
    await cleanup()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    sessionStorage.clear()
    localStorage.clear()
  })
  const writesEndingIn = (ending: string) =>
    requests.filter(({ method, url }) => method !== 'GET' && url.endsWith(ending))

  return {
    ...service,
    requests,
    /** Key and body of each write to an address that ends like this. */
    writesTo: (ending: string) =>
      Promise.all(
        writesEndingIn(ending).map(async (request) => ({
          key: keyOf(request),
          body: await request.clone().text(),
        })),
      ),
    /** The same with the bodies read as JSON. */
    jsonWritesTo: (ending: string) =>
      Promise.all(
        writesEndingIn(ending).map(async (request) => ({
          key: keyOf(request),
          body: (await request.clone().json()) as Record<string, unknown>,
        })),
      ),
    keysSentTo: (ending: string) => writesEndingIn(ending).map(keyOf),
  }
}

/** The same with a time that stands still until a test lets some `pass`. */
export function stillStandIn(begin = Date.now()) {
  let now = begin
  return { ...recordedStandIn(() => now), pass: (ms: number) => (now += ms) }
}

function keyOf(request: Request): string | null {
  return request.headers.get('Idempotency-Key')
}
