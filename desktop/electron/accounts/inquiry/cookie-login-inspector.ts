import type { Session } from 'electron'
import { isRecord } from '#bridge/shapes.ts'
import type { LoginInspector } from '../binding/platform-auth-window.ts'
import { DIRECT_PROBES } from '../checks/session-probe-replies.ts'
import { evaluateStoredPlatformLogin } from '../login-rules/stored-login.ts'
import { CREATOR_REQUESTS } from './creator-requests.ts'
import { LoginInquiry } from './login-inquiry.ts'
import { readPlatformReply, type ProfileReadOptions } from './profile-readers.ts'
import { NICKNAMES, platformProfileName } from './profile-replies.ts'

/** Platforms whose logins are recognised by their cookies, which look the same once a login has ended. */
const COOKIE_LOGIN_PLATFORMS = ['bilibili', 'csdn', 'ctrip'] as const

type CookieLoginPlatform = (typeof COOKIE_LOGIN_PLATFORMS)[number]

export function hasCookieLogin(platform: string): platform is CookieLoginPlatform {
  return COOKIE_LOGIN_PLATFORMS.some((key) => key === platform)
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
  if (platform !== 'csdn') return false
  // Each of CSDN's two servers may turn a good login away. The name in its cookies proves nothing.
  const profile = await readPlatformReply(session, CREATOR_REQUESTS.csdn, options)
  return platformProfileName(NICKNAMES.csdn(profile, [])) !== undefined
}
