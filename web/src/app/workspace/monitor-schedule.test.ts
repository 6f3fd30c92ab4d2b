import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { UserRecord } from '../../contracts/accounts/user-record.ts'
import { setSession } from '../../session/session-store.ts'
import { useMonitorScheduleKeepAlive } from './monitor-schedule.ts'

const client: UserRecord = { id: 'c1', username: 'clara', role: 'client', platformAccountLimit: 1 }

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('the monitoring schedule follows the client who is signed in', async () => {
  const calls: string[] = []
  setSession('first', client)
  vi.stubGlobal('vyrDesktop', {
    monitor: {
      scheduleStatus: async (token: string) => void calls.push(`attach ${token}`),
      detach: async () => {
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
  setSession('second', { ...client, displayName: 'Clara' })
  await expect.poll(() => calls).toEqual(['detached'])
})
