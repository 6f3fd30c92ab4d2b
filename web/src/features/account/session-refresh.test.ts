import { afterEach, expect, test, vi } from 'vitest'
import type { UserRecord } from '../../contracts/accounts/user-record.ts'
import { getSessionUser, setSession } from '../../session/session-store.ts'
import { refreshSessionUser } from './session-refresh.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }
const agent: UserRecord = { id: 'a1', username: 'ann', role: 'agent' }

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a refreshed user keeps the balances that the wallets read', async () => {
  setSession('token', { ...agent, creditBalance: 90 })
  const reply = { ...agent, displayName: 'Ann', creditBalance: 100 }
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json(reply)))
  await refreshSessionUser()
  expect(getSessionUser()).toEqual({ ...agent, displayName: 'Ann', creditBalance: 90 })
})

test('a refresh that the session outran changes nothing', async () => {
  setSession('token', agent)
  vi.stubGlobal('fetch', () => {
    setSession('other', client)
    return Promise.resolve(Response.json({ ...agent, displayName: 'Ann' }))
  })
  await refreshSessionUser()
  expect(getSessionUser()).toEqual(client)
})

test('of two refreshes the newer one counts, whichever is answered last', async () => {
  setSession('token', agent)
  const answers: ((reply: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push(resolve)))
  const refreshes = [refreshSessionUser(), refreshSessionUser()]
  answers[1]?.(Response.json({ ...agent, displayName: 'newer' }))
  await refreshes[1]
  answers[0]?.(Response.json({ ...agent, displayName: 'older' }))
  await refreshes[0]
  expect(getSessionUser()?.displayName).toBe('newer')
})
