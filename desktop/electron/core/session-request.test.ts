import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { app, session, type Session } from 'electron'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sessionRequest } from './session-request.ts'
import { sharedTemporaryFolder } from './testing.ts'

const server = createServer((request, response) => {
  const { url, headers } = request
  if (url === '/moved') response.writeHead(302, { location: '/login' }).end('gone')
  else if (url === '/refused') response.writeHead(403).end('x'.repeat(2000))
  else if (url === '/large') response.end('x'.repeat(1001))
  else if (url === '/endless') response.write('begins and never ends')
  else response.end(JSON.stringify([request.method, headers.cookie, headers.accept]))
})
const profile = sharedTemporaryFolder()
let origin = ''
let browserSession: Session

beforeAll(async () => {
  app.setPath('userData', profile)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  await app.whenReady()
  browserSession = session.fromPartition('vyr-test')
  await browserSession.cookies.set({ url: origin, name: 'login', value: 'mine' })
})

afterAll(async () => {
  // The browser ends; this process belongs to the test runner.
  const ended = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never)
  })
  app.exit()
  await ended
  server.closeAllConnections()
  server.close()
})

const ask = (path: string, options: Partial<Parameters<typeof sessionRequest>[1]> = {}) =>
  sessionRequest(browserSession, {
    url: origin + path,
    redirect: 'manual',
    timeoutMs: 60_000,
    maxBytes: 1000,
    ...options,
  })

test('a request carries the cookies of its session', async () => {
  const { status, text } = await ask('/', { method: 'POST', headers: { Accept: 'text/plain' } })
  expect([status, JSON.parse(text)]).toEqual([200, ['POST', 'login=mine', 'text/plain']])
})

test('a redirect is shown or fails, and is never followed', async () => {
  const { status, headers, text } = await ask('/moved')
  expect([status, headers.get('location'), text]).toEqual([302, '/login', ''])
  await expect(ask('/moved', { redirect: 'error' })).rejects.toThrow('redirected')
})

test('an answer larger than allowed fails, except for a refusal, which nobody reads', async () => {
  await expect(ask('/large')).rejects.toThrow('1000 bytes')
  await expect(ask('/refused')).resolves.toMatchObject({ status: 403, text: '' })
})

test('a time-out and a caller who gave up can be told apart', async () => {
  await expect(ask('/endless', { timeoutMs: 50 })).rejects.toMatchObject({ name: 'TimeoutError' })
  const caller = new AbortController()
  const pending = ask('/endless', { signal: caller.signal })
  caller.abort(new Error('given up'))
  await expect(pending).rejects.toThrow('given up')
})
