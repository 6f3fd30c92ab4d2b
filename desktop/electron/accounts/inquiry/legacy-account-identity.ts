import type { PlatformKey } from '#bridge/platforms.ts'
import { usesProviderAccountIdentity } from '../vault/account-identity.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { createLoginInspector } from './login-inspector.ts'
import { platformCookies } from '../login-rules/login-recognition.ts'
import { withStoredLogin, type SessionSource } from '../outside-windows/windowless-session.ts'

export interface LegacyLogin {
  accountId: string
  platformKey: PlatformKey
  cookies: readonly BrowserCookie[]
  signal?: AbortSignal
}

/**
 * The media account behind a login that was stored without it, as long as the platform still accepts the
 * login. Opens no window, and never fails: undefined means that nobody can tell.
 */
export async function readLegacyPlatformAccountIdentity(
  source: SessionSource,
  { accountId, platformKey, cookies, signal }: LegacyLogin,
): Promise<string | undefined> {
  const login = platformCookies(platformKey, cookies)
  if (signal?.aborted || !usesProviderAccountIdentity(platformKey) || login.length === 0) {
    return undefined
  }
  try {
    const stored = { accountId, cookies: login, signal }
    return await withStoredLogin(source, stored, async (session) => {
      const inspector = createLoginInspector(session, platformKey)
      const stop = () => inspector?.dispose()
      signal?.addEventListener('abort', stop)
      try {
        return (await inspector?.inspect(login))?.identityHash
      } finally {
        signal?.removeEventListener('abort', stop)
        stop()
      }
    })
  } catch {
    return undefined
  }
}
