import type { Session } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { createCookieLoginInspector, hasCookieLogin } from './cookie-login-inspector.ts'
import { CreatorSessionInspector, hasCreatorSession } from './creator-session.ts'
import { LoginInquiry } from './login-inquiry.ts'
import type { LoginInspector } from '../binding/platform-auth-window.ts'
import {
  hasPlatformApiIdentityReader,
  readPlatformAccountIdentityHash,
  type ApiIdentityPlatform,
  type ProfileReadOptions,
} from './profile-readers.ts'

/** Asks the platform's server about the login in a window; undefined where no server is asked. */
export function createLoginInspector(
  session: Session,
  platform: PlatformKey,
): LoginInspector | undefined {
  if (hasCreatorSession(platform)) {
    return new CreatorSessionInspector(platform, session, { includeIdentity: true })
  }
  if (hasCookieLogin(platform)) return createCookieLoginInspector(session, platform)
  return hasPlatformApiIdentityReader(platform)
    ? createApiIdentityInspector(session, platform)
    : undefined
}

/** Tells only whose login it is. Whether it is complete shows in its cookies. */
export function createApiIdentityInspector(
  session: Session,
  platform: ApiIdentityPlatform,
  { now = Date.now, ...options }: ProfileReadOptions & { now?: () => number } = {},
): LoginInspector {
  const inquiry = new LoginInquiry<string | undefined>({ now, whileAsking: (last) => last })
  return {
    async inspect(cookies) {
      if (cookies.length === 0) return undefined
      const identityHash = await inquiry.ask(cookies, async (signal) => ({
        answer: await readPlatformAccountIdentityHash(session, platform, { ...options, signal }),
        lasting: true,
      }))
      return identityHash === undefined ? undefined : { ready: false, identityHash }
    },
    dispose: () => inquiry.dispose(),
  }
}
