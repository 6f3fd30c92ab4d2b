import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { VyrDesktop } from '#bridge/vyr-desktop.ts'
import type { UserRecord } from '../contracts/user-record.ts'
import {
  refreshSessionUser,
  resumeDesktopSession,
  useMonitorScheduleKeepAlive,
} from './session-duties.ts'
import { getSessionToken, getSessionUser, setSession } from '../session/session-store.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }
const agent: UserRecord = { id: 'a1', username: 'ann', role: 'agent' }

type Resume = (token: string) => Promise<{ token: string; user: UserRecord }>

/**
 * Only the middle part is ever decoded by the code under test. The padding is dropped, as it is in
 * real JSON Web Tokens.
 */
function tokenWith(payload: object): string {
  return `head.${btoa(JSON.stringify(payload)).replaceAll('=', '')}.signature`
}

/** Stands for the host's bridge with only those facets that a test is about. */
function provideBridge(facets: object): void {
  window.vyrDesktop = facets as VyrDesktop
}

afterEach(() => {
  delete window.vyrDesktop
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('two openings of the workspace exchange an old token once', async () => {
  const resume = vi.fn<Resume>().mockResolvedValue({ token: 'bound', user: client })
  provideBridge({ login: { resume } })
  setSession(tokenWith({ sub: 'c1' }), client)
  // Both calls start before the reply is in, so the second one picks up the promise that the first
  // has stored.
  await Promise.all([resumeDesktopSession(), resumeDesktopSession()])
  expect(resume).toHaveBeenCalledTimes(1)
  expect(getSessionToken()).toBe('bound')
})

test('an exchange that comes back after a newer sign-in is dropped', async () => {
  let finish = (_reply: object) => {}
  const reply = new Promise<object>((resolve) => (finish = resolve))
  provideBridge({ login: { resume: () => reply } })
  setSession(tokenWith({ sub: 'late' }), client)
  const resumed = resumeDesktopSession()
  // The stored token now differs from the one sent for exchange, so the reply may no longer be
  // written.
  setSession('newer', client)
  finish({ token: 'bound', user: client })
  await resumed
  expect(getSessionToken()).toBe('newer')
})

// Each row stops at a different check. "opaque" has no second part, so parsing its empty payload
// throws, and an unreadable token is left alone.
test.each([
  ['belongs to this computer already', tokenWith({ loginDeviceId: 'd1' }), client],
  ['cannot be read', 'opaque', client],
  ['is an agent’s', tokenWith({ sub: 'a1' }), agent],
])('a token that %s is not exchanged', async (_what, token, user) => {
  const resume = vi.fn<Resume>()
  provideBridge({ login: { resume } })
  setSession(token, user)
  await resumeDesktopSession()
  expect(resume).not.toHaveBeenCalled()
})

test('a failed exchange is tried again at the next opening', async () => {
  const resume = vi
    .fn<Resume>()
    .mockRejectedValueOnce(new Error('LOGIN_CLOUD_UNAVAILABLE'))
    .mockResolvedValue({ token: 'bound', user: client })
  provideBridge({ login: { resume } })
  setSession(tokenWith({ sub: 'again' }), client)
  // The rejection has to remove the token from the map, or the second call would await the same
  // failed promise.
  await resumeDesktopSession()
  await resumeDesktopSession()
  expect(getSessionToken()).toBe('bound')
})

test('the monitoring schedule follows the client who is signed in', async () => {
  const calls: string[] = []
  setSession('first', client)
  provideBridge({
    monitor: {
      scheduleStatus: async (token: string) => void calls.push(`attach ${token}`),
      detach: async () => {
        // Makes detaching slow enough that an attachment which didn't wait for it would be
        // recorded first.
        await new Promise((resolve) => setTimeout(resolve, 5))
        calls.push('detached')
      },
    },
  })
  const workspace = await renderHook(() => useMonitorScheduleKeepAlive())
  await expect.poll(() => calls).toEqual(['attach first'])

  calls.length = 0
  setSession('second', client)
  // The first one is the session's own, the second the schedule's.
  await expect.poll(() => calls).toEqual(['detached', 'detached', 'attach second'])

  calls.length = 0
  await workspace.unmount()
  // By now the hook has stopped listening, so a change of the session attaches nothing.
  setSession('second', { ...client, displayName: 'Clara' })
  await expect.poll(() => calls).toEqual(['detached'])
})

test('a refreshed user keeps the balances that the wallets read', async () => {
  // The stored 90 has to win over the 100 in the reply, while the new display name is taken over.
  setSession('token', { ...agent, creditBalance: 90 })
  const reply = { ...agent, displayName: 'Ann', creditBalance: 100 }
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json(reply)))
  await refreshSessionUser()
  expect(getSessionUser()).toEqual({ ...agent, displayName: 'Ann', creditBalance: 90 })
})

test('a refresh that the session outran changes nothing', async () => {
  setSession('token', agent)
  vi.stubGlobal('fetch', () => {
    // The user changes while the request is under way, so the reply describes someone who is no
    // longer signed in.
    setSession('other', client)
    return Promise.resolve(Response.json({ ...agent, displayName: 'Ann' }))
  })
  await refreshSessionUser()
  expect(getSessionUser()).toEqual(client)
})

test('of two refreshes the newer one counts, whichever is answered last', async () => {
  setSession('token', agent)
  // Collects the open requests in the order they were made, so that the second can be answered
  // before the first. The late answer then belongs to a refresh whose number is below
  // `newestRefresh` and is dropped.
  const answers: ((reply: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push(resolve)))
  const refreshes = [refreshSessionUser(), refreshSessionUser()]
  answers[1]?.(Response.json({ ...agent, displayName: 'newer' }))
  await refreshes[1]
  answers[0]?.(Response.json({ ...agent, displayName: 'older' }))
  await refreshes[0]
  expect(getSessionUser()?.displayName).toBe('newer')
})
