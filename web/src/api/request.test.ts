import { expect, test, vi } from 'vitest'
import { getSessionToken, setSession } from '../session/session-store.ts'
import {
  ApiError,
  apiRequest,
  createApiRequest,
  type ApiInit,
  type ClientOptions,
} from './request.ts'

/** A client whose requests are answered by `reply`. */
function client(reply: Response, options: Partial<ClientOptions> = {}) {
  const sent: { address: string; headers: Record<string, string>; options: RequestInit }[] = []
  const request = createApiRequest({
    baseUrl: '/api/',
    fetch: (address, { headers, ...rest } = {}) => {
      const list = Object.fromEntries(new Headers(headers))
      sent.push({ address: String(address), headers: list, options: rest })
      return Promise.resolve(reply)
    },
    ...options,
  })
  return { request, sent }
}

test.each([
  'auth/me',
  '//other.example/x',
  '/a\\b',
  'https://other.example',
  '/monitor/competitors/..',
  '/a/%2E./b?c=1',
])('the path %s never leaves the console', async (path) => {
  const { request, sent } = client(new Response())
  await expect(request(path)).rejects.toThrow('API path must be relative to its configured base')
  expect(sent).toEqual([])
})

test('a long reply stays whole, wherever its pieces cut through a character', async () => {
  const text = '净水💧'.repeat(100_000)
  const { request } = client(Response.json([text]))
  expect(((await request('/list')) as string[])[0] === text).toBe(true)
})

test('the desktop client names itself whatever the caller says', async () => {
  const { request, sent } = client(Response.json([1]), {
    getToken: () => 'token',
    getDesktopDeviceId: () => 'device',
  })
  const headers = { 'X-VYR-Client': 'web', 'Idempotency-Key': 'k' }
  expect(await request('/auth/me', { method: 'PUT', body: '{}', headers })).toEqual([1])
  expect(sent).toEqual([
    {
      address: '/api/auth/me',
      headers: {
        authorization: 'Bearer token',
        'content-type': 'application/json',
        'idempotency-key': 'k',
        'x-vyr-client': 'desktop',
        'x-vyr-desktop-device-id': 'device',
      },
      options: { method: 'PUT', body: '{}' },
    },
  ])
})

test('the browser itself describes form data', async () => {
  const { request, sent } = client(new Response())
  expect(await request('/upload', { method: 'POST', body: new FormData() })).toBeUndefined()
  expect(sent[0]?.headers).toEqual({})
})

test.each<[string, boolean, ApiInit]>([
  ['to the current token ends the session', true, {}],
  ['leaves it alone when the caller asks for that', false, { retainSession: true }],
  [
    'to a login of the caller’s own leaves it alone',
    false,
    { headers: { Authorization: 'Basic x' } },
  ],
])('a 401 %s', async (_what, ends, init) => {
  const onUnauthorized = vi.fn<() => void>()
  const { request } = client(new Response('', { status: 401 }), {
    getToken: () => 'token',
    onUnauthorized,
  })
  await expect(request('/auth/me', init)).rejects.toMatchObject({ status: 401 })
  expect(onUnauthorized).toHaveBeenCalledTimes(ends ? 1 : 0)
})

test('a late 401 does not end the session of whoever signed in since', async () => {
  const onUnauthorized = vi.fn<() => void>()
  const tokens = ['old', 'new']
  const { request } = client(new Response('', { status: 401 }), {
    getToken: () => tokens.shift(),
    onUnauthorized,
  })
  await expect(request('/auth/me')).rejects.toThrow(ApiError)
  expect(onUnauthorized).not.toHaveBeenCalled()
})

test.each([
  [
    Response.json(
      { error: '价格已变化', code: 'PRICE_CHANGED', terminal: true, requestId: 7, stack: 'x' },
      { status: 409 },
    ),
    new ApiError(409, '价格已变化', { code: 'PRICE_CHANGED', terminal: true }),
  ],
  [Response.json({ error: '' }, { status: 502 }), new ApiError(502, 'HTTP 502')],
  [new Response('', { status: 503, statusText: 'Busy' }), new ApiError(503, 'Busy')],
  [new Response('<h1>'.repeat(99), { status: 500 }), new ApiError(500, '<h1>'.repeat(50))],
])('a refusal says what the service said', async (reply, refusal) => {
  const error: unknown = await client(reply)
    .request('/x')
    .catch((reason: unknown) => reason)
  expect(error).toStrictEqual(refusal)
})

test('the console signs out when the service no longer knows its session', async () => {
  const address = location.href
  // From any other page the browser would now load the sign-in page.
  history.replaceState(null, '', '/login')
  setSession('token', { id: 'u1', username: 'ada', role: 'user' })
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('', { status: 401 }))
  try {
    await expect(apiRequest('/auth/me')).rejects.toThrow('HTTP 401')
    expect(getSessionToken()).toBeUndefined()
  } finally {
    fetch.mockRestore()
    history.replaceState(null, '', address)
  }
})
