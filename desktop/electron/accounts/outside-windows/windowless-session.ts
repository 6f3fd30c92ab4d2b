import { randomUUID } from 'node:crypto'
import type { Session } from 'electron'
import type { BrowserCookie } from './browser-cookie.ts'
import {
  configureExternalBrowserSession,
  installExternalBrowserHeaders,
} from './external-browser.ts'
import { seedSessionCookies, wipeSession } from './session-cookies.ts'

/** Where windowless sessions come from, and the browser that they pretend to be. */
export interface SessionSource {
  sessionFactory: (partition: string) => Session
  userAgent: string
}

export interface StoredLogin {
  cookies: readonly BrowserCookie[]
  /** Begins the name of the session. */
  prefix: string
  signal?: AbortSignal
}

/** Runs work in a fresh browser session that holds nothing but a stored login, and wipes it afterwards. */
export async function withStoredLogin<T>(
  { sessionFactory, userAgent }: SessionSource,
  { cookies, prefix, signal }: StoredLogin,
  work: (session: Session) => Promise<T>,
): Promise<T> {
  const session = sessionFactory(`${prefix}${randomUUID()}`)
  try {
    const plain = configureExternalBrowserSession(session, userAgent)
    installExternalBrowserHeaders(session, plain)
    await seedSessionCookies(session, cookies, () => signal?.throwIfAborted())
    signal?.throwIfAborted()
    return await work(session)
  } finally {
    await wipeSession(session)
  }
}
