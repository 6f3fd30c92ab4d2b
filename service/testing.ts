import type { DemoService } from './app.ts'
import { DEMO_PASSWORD } from './seed/accounts.ts'

interface Call {
  token?: string
  /** Sent as JSON. */
  body?: unknown
  headers?: Record<string, string>
}

/** Sends one request as a client would and reads the JSON reply. */
export async function call(
  service: DemoService,
  method: string,
  path: string,
  { token, body, headers }: Call = {},
): Promise<{ status: number; body: Record<string, unknown> }> {
  const reply = await service.fetch(path, {
    method,
    headers: {
      ...(token && { authorization: `Bearer ${token}` }),
      ...(body !== undefined && { 'content-type': 'application/json' }),
      ...headers,
    },
    body: JSON.stringify(body),
  })
  return { status: reply.status, body: (await reply.json()) as Record<string, unknown> }
}

/** Signs a demo account in: clients and channel accounts at the desktop, the others on the web. */
export async function signIn(
  service: DemoService,
  username: 'user' | 'shop' | 'client' | 'agent' | 'partner' | 'platform',
) {
  const desktop = ['client', 'agent', 'partner'].includes(username)
  const { body } = await call(
    service,
    'POST',
    desktop ? '/api/client-auth/login' : '/api/auth/login',
    { body: { username, password: DEMO_PASSWORD, deviceName: 'test' } },
  )
  return body as {
    token: string
    user: { id: string }
    deviceRegistration?: { id: string; secret: string }
  }
}
