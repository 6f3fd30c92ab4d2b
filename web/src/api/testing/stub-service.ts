import { vi } from 'vitest'

/**
 * Answers the console's requests by verb and path, as in `{'GET /auth/me': user}`.
 * What isn't listed is refused. Gives the list of requests, in the order in which they came.
 */
export function stubService(replies: Record<string, unknown>): string[] {
  const requests: string[] = []
  vi.stubGlobal('fetch', async (address: string, { method = 'GET' }: RequestInit = {}) => {
    const request = `${method} ${address.replace(/^\/api/u, '')}`
    requests.push(request)
    const reply = await replies[request]
    if (reply instanceof Response) return reply
    if (reply !== undefined) return Response.json(reply)
    return Response.json({ error: '服务暂不可用' }, { status: 503 })
  })
  return requests
}
