import { vi } from 'vitest'

export interface SentRequest {
  /** Verb and address on this origin. */
  line: string
  headers: Record<string, string>
  /** The text of the body; of a form, its parts. */
  body: string | FormData
  signal?: AbortSignal | null
}

/** Records what leaves the page, as the browser would send it. */
export function recordRequests(
  reply: (request: SentRequest) => Response = () => new Response(),
): SentRequest[] {
  const requests: SentRequest[] = []
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const request = new Request(address, init)
    const sent: SentRequest = {
      line: `${request.method} ${request.url.slice(location.origin.length)}`,
      headers: Object.fromEntries(request.headers),
      body: init.body instanceof FormData ? init.body : await request.text(),
      signal: init.signal,
    }
    requests.push(sent)
    return reply(sent)
  })
  return requests
}
