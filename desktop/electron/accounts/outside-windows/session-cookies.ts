import type { Session } from 'electron'
import { cookieDomain, type BrowserCookie } from './browser-cookie.ts'

/**
 * Gives a browser session stored cookies as their sites set them, one after another; the first that is
 * refused ends it. The guard runs before each cookie and ends it by throwing.
 */
export async function seedSessionCookies(
  { cookies: store }: Pick<Session, 'cookies'>,
  cookies: readonly BrowserCookie[],
  guard?: () => void,
): Promise<void> {
  for (const cookie of cookies) {
    guard?.()
    const { hostOnly, session: _endsWithSession, domain, ...stored } = cookie
    await store.set({
      ...stored,
      url: `https://${cookieDomain(cookie)}${cookie.path ?? '/'}`,
      // Named, even its own host would make the cookie one for everything below it.
      ...(!hostOnly && { domain }),
    })
  }
}
