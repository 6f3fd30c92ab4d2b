import { isDeepStrictEqual } from 'node:util'
import { cookieFingerprint } from '../inquiry/login-inquiry.ts'
import type { LoginVerification } from '../login-rules/login-recognition.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'

const MAX_QUESTIONS = 3

/**
 * A session's cookies with what the platform says of these very cookies. The user may switch accounts
 * while the platform is asked, and one account's identity must never be stored with another's login.
 */
export async function readVerifiedCookies(
  read: () => Promise<BrowserCookie[]>,
  ask: (cookies: BrowserCookie[]) => Promise<LoginVerification | undefined>,
): Promise<{ cookies: BrowserCookie[]; verification?: LoginVerification }> {
  let cookies = await read()
  let earlier: LoginVerification | undefined
  for (let asked = 0; asked < MAX_QUESTIONS; asked += 1) {
    const verification = await ask(cookies)
    const later = await read()
    // Some platforms renew a cookie with every answer. What was read between two equal answers is theirs.
    const repeated = verification !== undefined && isDeepStrictEqual(verification, earlier)
    if (repeated || cookieFingerprint(later) === cookieFingerprint(cookies)) {
      return { cookies, ...(verification && { verification }) }
    }
    earlier = verification
    cookies = later
  }
  return { cookies }
}
