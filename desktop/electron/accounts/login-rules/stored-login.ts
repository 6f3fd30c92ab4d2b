import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import {
  inspectPlatformLogin,
  type LoginVerdict,
  type LoginVerification,
} from './login-recognition.ts'
import { PLATFORM_AUTH_TARGETS } from './platform-targets.ts'

/** Pages that a signed-in user sees, where the login page itself can't tell. */
const HOME_PATHS: Partial<Record<PlatformKey, string>> = {
  ctrip: '/home/home',
  wechat_mp: '/cgi-bin/home',
}

/** The page at which stored cookies are judged, although no window shows it. */
function platformLoginCheckUrl(platform: string): string | undefined {
  if (!isPlatformKey(platform)) return undefined
  const { backend, loginUrl } = PLATFORM_AUTH_TARGETS[platform]
  const home = HOME_PATHS[platform]
  return home ? `https://${backend}${home}` : loginUrl
}

/** Whether stored cookies alone never prove a login of the platform. */
export function platformLoginNeedsLiveWindow(platform: string): boolean {
  return ['sohu', 'dayu', 'wechat_mp', 'douyin'].includes(platform)
}

/** Whether a stored login looks complete. The platform may have ended it all the same. */
export function evaluateStoredPlatformLogin(
  platform: string,
  cookies: readonly BrowserCookie[],
  nowMs = Date.now(),
  verification?: LoginVerification,
): LoginVerdict {
  const address = platformLoginCheckUrl(platform)
  if (address === undefined) return { ready: false, reason: 'unsupported_platform' }
  return inspectPlatformLogin(platform, address, cookies, nowMs, verification)
}
