import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import type { UserRecord } from '../contracts/accounts/user-record.ts'
import { setSession } from '../session/session-store.ts'
import { observedApiFetch } from './observed-fetch.ts'
import { rendererErrors } from './renderer-errors.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }
const reports: unknown[] = []

beforeEach(() => {
  const report = async (_token: string, event: unknown) => void reports.push(event)
  const detach = async () => {}
  window.vyrDesktop = { diagnostics: { report, detach } } as unknown as VyrDesktop
  setSession('token', client)
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
  rendererErrors.clear()
  reports.length = 0
  delete window.vyrDesktop
})

/** The messages of what was recorded, the newest first. */
function recorded(): string[] {
  return rendererErrors.snapshot().logContent.match(/\[api.*\}/gu) ?? []
}

test('server errors are recorded, refusals are not, and both come back as they are', async () => {
  const replies = [new Response('', { status: 502 }), new Response('', { status: 404 })]
  vi.stubGlobal('fetch', async () => replies[0])
  expect(await observedApiFetch('/api/keywords?q=1', { method: 'post' })).toBe(replies[0])
  vi.stubGlobal('fetch', async () => replies[1])
  expect(await observedApiFetch('/api/keywords')).toBe(replies[1])
  expect(recorded()).toEqual([
    '[api.response] {"method":"POST","path":"/api/keywords","status":502}',
  ])
})

test('a network failure is recorded and passed on; a cancelled request only passed on', async () => {
  const failures = [new TypeError('Failed to fetch'), new DOMException('', 'AbortError')]
  for (const failure of failures) {
    vi.stubGlobal('fetch', () => Promise.reject(failure))
    await expect(observedApiFetch('/api/keywords')).rejects.toBe(failure)
  }
  expect(recorded()).toEqual([
    '[api.network] {"method":"GET","path":"/api/keywords","message":"Failed to fetch"}',
  ])
})

test('a failure that arrives after the user changed is nobody’s', async () => {
  vi.stubGlobal('fetch', async () => {
    setSession('other', { id: 'a1', username: 'ann', role: 'agent' })
    return new Response('', { status: 500 })
  })
  await observedApiFetch('/api/keywords')
  expect(recorded()).toEqual([])
})

/** Sends a request that is answered after 31 seconds. */
async function waitLong(signal?: AbortSignal): Promise<void> {
  vi.stubGlobal('fetch', () => new Promise((answer) => setTimeout(answer, 31_000, new Response())))
  const reply = observedApiFetch('/api/keywords', { signal })
  await vi.advanceTimersByTimeAsync(31_000)
  await reply
}

test('a request that stays unanswered is recorded once and told to the host', async () => {
  vi.useFakeTimers()
  await waitLong()
  expect(recorded()).toEqual([
    '[api.stalled] {"method":"GET","path":"/api/keywords","elapsedMs":30000}',
  ])
  expect(reports).toEqual([
    {
      kind: 'renderer',
      source: 'api-stalled',
      code: 'REQUEST_STALLED',
      method: 'GET',
      path: '/api/keywords',
      elapsedMs: 30_000,
      stalledMs: 30_000,
      thresholdMs: 30_000,
      observation: true,
    },
  ])
})

test('a request that its caller gave up does not count as unanswered', async () => {
  vi.useFakeTimers()
  await waitLong(AbortSignal.abort())
  expect(recorded()).toEqual([])
  expect(reports).toEqual([])
})
