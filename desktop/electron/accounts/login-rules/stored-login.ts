import { isPlatformKey } from '#bridge/platforms.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import {
  inspectPlatformLogin,
  type LoginVerdict,
  type LoginVerification,
} from './login-recognition.ts'
import { PLATFORM_AUTH_TARGETS } from './platform-targets.ts'

/** Whether stored cookies alone never prove a login of the platform. */
export function platformLoginNeedsLiveWindow(platform: string): boolean {
  return isPlatformKey(platform) && !PLATFORM_AUTH_TARGETS[platform].cookiesProveLogin
}

/** Whether a stored login looks complete. The platform may have ended it all the same. */
export function evaluateStoredPlatformLogin(
  platform: string,
  cookies: readonly BrowserCookie[],
  nowMs = Date.now(),
  verification?: LoginVerification,
): LoginVerdict {
  if (!isPlatformKey(platform)) return { ready: false, reason: 'unsupported_platform' }
  const { homeUrl } = PLATFORM_AUTH_TARGETS[platform]
  return inspectPlatformLogin(platform, homeUrl, cookies, nowMs, verification)
}
