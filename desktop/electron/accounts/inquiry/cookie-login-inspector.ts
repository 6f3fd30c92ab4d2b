import type { Session } from 'electron'
import { isRecord } from '#bridge/shapes.ts'
import type { LoginInspector } from '../binding/platform-auth-window.ts'
import { DIRECT_PROBES, type DirectPlatform } from '../checks/session-probe-replies.ts'
import { evaluateStoredPlatformLogin } from '../login-rules/stored-login.ts'
import { CREATOR_REQUESTS, type CreatorRequest } from './creator-requests.ts'
import { LoginInquiry } from './login-inquiry.ts'
import {
  hasPlatformApiIdentityReader,
  readPlatformReply,
  type ApiIdentityPlatform,
  type ProfileReadOptions,
} from './profile-readers.ts'
import { NICKNAMES, platformProfileName } from './profile-replies.ts'

/** Platforms whose logins are told by nothing but cookies, which look the same once a login has ended. */
type CookieLoginPlatform = Exclude<DirectPlatform, ApiIdentityPlatform>

export function hasCookieLogin(platform: string): platform is CookieLoginPlatform {
  return Object.hasOwn(DIRECT_PROBES, platform) && !hasPlatformApiIdentityReader(platform)
}

/** Tells only that the platform's server still knows a login. A refusal and a failure tell nothing. */
export function createCookieLoginInspector(
  session: Session,
  platform: CookieLoginPlatform,
  options: ProfileReadOptions = {},
): LoginInspector {
  const inquiry = new LoginInquiry<boolean>({ now: Date.now, whileAsking: (last) => last ?? false })
  return {
    async inspect(cookies) {
      if (!evaluateStoredPlatformLogin(platform, cookies).ready) return undefined
      const known = await inquiry.ask(cookies, async (signal) => ({
        answer: await isKnown(session, platform, { ...options, signal }),
        lasting: true,
      }))
      return known ? { ready: true } : undefined
    },
    dispose: () => inquiry.dispose(),
  }
}

async function isKnown(
  session: Session,
  platform: CookieLoginPlatform,
  options: ProfileReadOptions,
): Promise<boolean> {
  const { request, read } = DIRECT_PROBES[platform]
  const reply = await readPlatformReply(session, request, options)
  if (isRecord(reply) && read(reply) === 'signed-in') return true
  const profileRequest: CreatorRequest = CREATOR_REQUESTS[platform]
  if (request === profileRequest) return false
  // Each of CSDN's two servers may turn a good login away. The name in its cookies proves nothing.
  const profile = await readPlatformReply(session, profileRequest, options)
  return platformProfileName(NICKNAMES[platform](profile, [])) !== undefined
}
