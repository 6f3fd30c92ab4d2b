import { onTestFinished, vi } from 'vitest'
import { cleanup } from 'vitest-browser-react'
import { useStandIn as startStandIn } from '../../api/testing/stand-in.ts'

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

  return {
    ...service,
    requests,
    /** Key and body of each write to an address that ends like this. */
    writesTo: (ending: string) =>
      Promise.all(
        requests
          .filter(({ method, url }) => method !== 'GET' && url.endsWith(ending))
          .map(async (request) => ({
            key: request.headers.get('Idempotency-Key'),
            body: await request.clone().text(),
          })),
      ),
  }
}
