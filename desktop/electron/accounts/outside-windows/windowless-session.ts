import type { Session } from 'electron'
import type { BrowserCookie } from './browser-cookie.ts'
import {
  configureExternalBrowserSession,
  installExternalBrowserHeaders,
} from './external-browser.ts'
import type { OutsideSessions } from './outside-sessions.ts'
import { seedSessionCookies } from './session-cookies.ts'

/** Where windowless sessions come from, and the browser that they pretend to be. */
export interface SessionSource {
  sessions: Pick<OutsideSessions, 'borrow'>
  userAgent: string
}

export interface StoredLogin {
  accountId: string
  cookies: readonly BrowserCookie[]
  signal?: AbortSignal
}

/** Runs work in a browser session that holds nothing but a stored login, and wipes it afterwards. */
export async function withStoredLogin<T>(
  { sessions, userAgent }: SessionSource,
  { accountId, cookies, signal }: StoredLogin,
  work: (session: Session) => Promise<T>,
): Promise<T> {
  const { session, release } = await sessions.borrow(accountId)
  try {
    const plain = configureExternalBrowserSession(session, userAgent)
    installExternalBrowserHeaders(session, plain)
    await seedSessionCookies(session, cookies, () => signal?.throwIfAborted())
    signal?.throwIfAborted()
    return await work(session)
  } finally {
    await release()
  }
}
