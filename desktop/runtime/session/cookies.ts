import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import { checkCookie, cookieApplies, parseSetCookie, type CheckedCookie } from './cookie-rules.ts'
import type { Browser } from '../chromium/browser.ts'
import { engine } from '../chromium/engine.ts'
import { createEvent } from '../event.ts'

type BrowserCookie = Protocol.Network.Cookie
type ChangeCause = 'inserted' | 'overwrite' | 'explicit' | 'expired'

const CHANGE_POLL_MS = 250

/** The cookies of one session, in the browser itself: pages and requests share them. */
export class CookiesStandIn extends EventEmitter implements CookiesInterface {
  private readonly contextId: () => Promise<string | undefined>
  private readonly pending = new Set<Promise<unknown>>()
  /** What the listeners of "changed" know; undefined while there are none. */
  private known: Map<string, BrowserCookie> | undefined

  constructor(contextId: () => Promise<string | undefined>) {
    super()
    this.contextId = contextId
    this.on('newListener', (name) => {
      if (name === 'changed' && !this.known) this.watch().catch(() => {}) // the browser has ended
    })
  }

  async get(filter: Electron.CookiesGetFilter): Promise<Electron.Cookie[]> {
    const url = filter.url ? new URL(filter.url) : undefined
    const found = (await this.read()).filter(
      (cookie) => !url || (!cookie.partitionKey && cookieApplies(cookie, url)),
    )
    return found.map(toElectron).filter((cookie) => matches(cookie, filter))
  }

  async set(details: Electron.CookiesSetDetails): Promise<void> {
    const cookie = checkCookie(details)
    const replaced = (await this.read()).find(
      ({ name, domain, path, partitionKey }) =>
        name === cookie.name && domain === cookie.domain && path === cookie.path && !partitionKey,
    )
    if (replaced?.httpOnly && !cookie.httpOnly) {
      throw new Error('The cookie is refused: it would replace one that scripts may not touch')
    }
    await this.keep(cookie)
  }

  async remove(url: string, name: string): Promise<void> {
    const address = new URL(url)
    for (const cookie of await this.read()) {
      if (cookie.name !== name || cookie.partitionKey || !cookieApplies(cookie, address)) continue
      const { domain, path, secure, sourceScheme, sourcePort } = cookie
      await this.write({
        name,
        value: '',
        domain,
        path,
        secure,
        sourceScheme,
        sourcePort,
        expires: 1,
      })
    }
  }

  async clear(): Promise<void> {
    await this.ask((browser, browserContextId) =>
      browser.root.send('Storage.clearCookies', { browserContextId }),
    )
  }

  /** Completes with all that the browser is being asked. It never answers once their context has gone. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.pending)
  }

  /** The browser writes its cookies when it sees fit, and when it closes. */
  async flushStore(): Promise<void> {}

  /** The `Cookie` header of a request, empty without cookies for it. */
  async header(url: URL): Promise<string> {
    const cookies = (await this.read()).filter(
      (cookie) => !cookie.partitionKey && cookieApplies(cookie, url),
    )
    return cookies.map(({ name, value }) => (name ? `${name}=${value}` : value)).join('; ')
  }

  /** Keeps what a reply sets; what a browser would refuse is ignored, as there. */
  async store(url: URL, headers: readonly string[]): Promise<void> {
    for (const header of headers) {
      try {
        await this.keep(checkCookie(parseSetCookie(header, url.href)))
      } catch {
        continue
      }
    }
  }

  private async keep(checked: CheckedCookie): Promise<void> {
    const { secureSource, hostOnly: _hostOnly, expirationDate, ...cookie } = checked
    await this.write({
      ...cookie,
      sameSite: TO_BROWSER[cookie.sameSite],
      // Without a date it ends with the session; a date in the past removes it.
      expires: expirationDate === undefined ? undefined : Math.max(1, expirationDate),
      sourceScheme: secureSource ? 'Secure' : 'NonSecure',
    })
  }

  private async read(): Promise<BrowserCookie[]> {
    const { cookies } = await this.ask((browser, browserContextId) =>
      browser.root.send('Storage.getCookies', { browserContextId }),
    )
    return cookies
  }

  private async write(cookie: Protocol.Network.CookieParam): Promise<void> {
    await this.ask((browser, browserContextId) =>
      browser.root.send('Storage.setCookies', { cookies: [cookie], browserContextId }),
    )
  }

  private async ask<T>(
    question: (browser: Browser, contextId: string | undefined) => Promise<T>,
  ): Promise<T> {
    const answer = Promise.all([engine(), this.contextId()]).then((parts) => question(...parts))
    this.pending.add(answer)
    return answer.finally(() => this.pending.delete(answer))
  }

  /** The browser tells nobody about its cookies, so it is asked as long as somebody listens. */
  private async watch(): Promise<void> {
    this.known = new Map()
    this.known = byKey(await this.read())
    const timer = setInterval(() => {
      if (this.listenerCount('changed') === 0) {
        clearInterval(timer)
        this.known = undefined
        return
      }
      this.read().then(
        (cookies) => this.compare(byKey(cookies)),
        () => clearInterval(timer), // the browser has ended
      )
    }, CHANGE_POLL_MS)
    timer.unref()
  }

  private compare(present: Map<string, BrowserCookie>): void {
    const before = this.known
    if (!before) return
    this.known = present
    for (const [key, cookie] of before) {
      const now = present.get(key)
      if (now && JSON.stringify(now) === JSON.stringify(cookie)) continue
      const expired = !cookie.session && cookie.expires * 1000 <= Date.now()
      this.report(cookie, now ? 'overwrite' : expired ? 'expired' : 'explicit', true)
      if (now) this.report(now, 'inserted', false)
    }
    for (const [key, cookie] of present) {
      if (!before.has(key)) this.report(cookie, 'inserted', false)
    }
  }

  private report(cookie: BrowserCookie, cause: ChangeCause, removed: boolean): void {
    this.emit('changed', createEvent(), toElectron(cookie), cause, removed)
  }
}

type CookiesInterface = Pick<Electron.Cookies, 'get' | 'set' | 'remove' | 'flushStore'>

const TO_BROWSER = {
  unspecified: undefined,
  no_restriction: 'None',
  lax: 'Lax',
  strict: 'Strict',
} as const

const FROM_BROWSER = { None: 'no_restriction', Lax: 'lax', Strict: 'strict' } as const

function toElectron(cookie: BrowserCookie): Electron.Cookie {
  const { name, value, domain, path, secure, httpOnly, session, sameSite, expires } = cookie
  return {
    name,
    value,
    domain,
    hostOnly: !domain.startsWith('.'),
    path,
    secure,
    httpOnly,
    session,
    ...(session ? {} : { expirationDate: expires }),
    sameSite: sameSite ? FROM_BROWSER[sameSite] : 'unspecified',
  }
}

function matches(cookie: Electron.Cookie, filter: Electron.CookiesGetFilter): boolean {
  const { domain, name, path, secure, session, httpOnly } = filter
  const wanted = { name, path, secure, session, httpOnly }
  const below = `.${cookie.domain?.replace(/^\./u, '')}`
  return (
    (domain === undefined || below.endsWith(`.${domain.replace(/^\./u, '')}`)) &&
    Object.entries(wanted).every(
      ([key, value]) => value === undefined || cookie[key as keyof typeof wanted] === value,
    )
  )
}

function byKey(cookies: BrowserCookie[]): Map<string, BrowserCookie> {
  return new Map(
    cookies.map((cookie) => [
      JSON.stringify([cookie.name, cookie.domain, cookie.path, cookie.partitionKey]),
      cookie,
    ]),
  )
}
