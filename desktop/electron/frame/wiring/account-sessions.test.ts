import { expect, test, vi } from 'vitest'
import type { EngineKey } from '#bridge/platforms.ts'
import { createPlatformAuthWindow } from '../../accounts/binding/platform-auth-window.ts'
import { createPlatformPublishPageWindow } from '../../accounts/manual-pages/platform-page-window.ts'
import { NO_ACCOUNT, outsideSessions } from '../../accounts/outside-windows/outside-sessions.ts'
import { withStoredLogin } from '../../accounts/outside-windows/windowless-session.ts'
import { createMonitorEngineWindow } from '../../engines/engine-window.ts'
import { builtinPageScripts } from '../../publishing/scripts/page-scripts.ts'
import { openWindow } from '../../publishing/window/testing.ts'

const { signal } = new AbortController()
const platformKey = 'csdn'

/** All that opens a session for a login, and two logins that it may be asked for. */
const USERS: [string, open: (whose: string) => Promise<unknown>, logins?: [string, string]][] = [
  [
    'a login window',
    (accountId) => createPlatformAuthWindow({} as never, { platformKey, accountId }),
  ],
  [
    'a manual page',
    (accountId) =>
      createPlatformPublishPageWindow({
        platformKey,
        accountId,
        accountName: '示例',
        cookies: [],
        signal,
      }),
  ],
  [
    'a probe',
    (accountId) =>
      withStoredLogin(
        { sessions: outsideSessions, userAgent: '' },
        { accountId, cookies: [] },
        async () => {},
      ),
  ],
  [
    'a publishing window',
    (accountId) => openWindow({ pageScripts: { ...builtinPageScripts('zhihu'), accountId } }),
  ],
  [
    "an engine's window, by its user",
    (ownerId) => createMonitorEngineWindow({ engine: 'qwen', ownerId }),
  ],
  [
    "an engine's window, by the engine",
    (engine) => createMonitorEngineWindow({ engine: engine as EngineKey, ownerId: 'user' }),
    ['qwen', 'deepseek'],
  ],
]

test.each(USERS)('%s never gets the session of another login', async (_kind, open, logins) => {
  const [one, other] = logins ?? ['one', 'other']
  const borrow = vi.spyOn(outsideSessions, 'borrow').mockRejectedValue(new Error('seen enough'))
  for (const whose of [one, other, one]) await expect(open(whose)).rejects.toThrow('seen enough')
  const [first, second, third] = borrow.mock.calls.flat()
  expect(third).toBe(first)
  expect(new Set([first, second, NO_ACCOUNT]).size).toBe(3)
  borrow.mockRestore()
})
