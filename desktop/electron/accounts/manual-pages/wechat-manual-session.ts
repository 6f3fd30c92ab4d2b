import { UserFacingError } from '#bridge/user-facing-error.ts'
import { sha256 } from '../../core/digest.ts'
import { failuresFrom } from '../../core/failure-table.ts'
import { platformAccountIdentity } from '../vault/account-identity.ts'
import { cookieDomain, coversPath, type BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { WECHAT_MP_LOGIN } from '../login-rules/login-cookies.ts'
import { platformCookies } from '../login-rules/login-recognition.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'
import {
  isWechatMpEditor,
  parseWechatMpAddress,
  wechatMpSessionNumber,
} from '../login-rules/wechat-mp-entry.ts'

/** What a window showed at one moment. */
export interface WechatObservation {
  url: string
  isLoading: boolean
  /** All cookies of the window's session. */
  cookies: readonly BrowserCookie[]
  /** Whether the window still shows the same document. */
  isCurrent: () => boolean
}

/**
 * Keeps a renewed login. The guard throws once the window shows something else, and must run again right
 * before the login is written.
 */
export type SaveWechatLogin = (cookies: BrowserCookie[], guard: () => void) => Promise<unknown>

export interface WechatManualSessionOptions {
  /** The login that the window was opened with. Only its account may renew it. */
  cookies: readonly BrowserCookie[]
  read: () => Promise<WechatObservation | undefined>
  save: SaveWechatLogin
  /** Hears of each kind of failure once, until a login is saved again. */
  onError?: (error: UserFacingError) => void
}

export interface WechatManualSession {
  /** True when this check has saved a login. Never fails. */
  check(): Promise<boolean>
  stop(): void
}

/**
 * Watches a window in which a person works on a WeChat Official Account. A stored login lasts only days,
 * and who signs in again there shouldn't have to do it once more for the client.
 */
export function createWechatManualSession(
  options: WechatManualSessionOptions,
): WechatManualSession {
  return new WechatObserver(options)
}

class WechatObserver implements WechatManualSession {
  private readonly options: WechatManualSessionOptions
  private readonly identity: string | undefined
  private savedLogin: string
  private shownCode = ''
  private checking: Promise<boolean> | undefined
  private stopped = false

  constructor(options: WechatManualSessionOptions) {
    this.options = options
    this.identity = platformAccountIdentity('wechat_mp', options.cookies)
    this.savedLogin = loginSignature(options.cookies)
  }

  async check(): Promise<boolean> {
    if (this.stopped || this.identity === undefined) return false
    this.checking ??= this.observe()
      .catch(() => false)
      .finally(() => (this.checking = undefined))
    return this.checking
  }

  stop(): void {
    this.stopped = true
  }

  private async observe(): Promise<boolean> {
    const seen = await this.options.read()
    if (!seen || this.stopped || seen.isLoading) return false
    const cookies = platformCookies('wechat_mp', seen.cookies)
    if (!showsLogin(seen.url, cookies)) return false
    const login = loginSignature(cookies)
    if (login === this.savedLogin) return false
    try {
      await this.save(cookies, seen)
      this.savedLogin = login
      this.shownCode = ''
      return true
    } catch (error) {
      if (!this.stopped && seen.isCurrent()) this.report(error)
      return false
    }
  }

  private async save(cookies: BrowserCookie[], seen: WechatObservation): Promise<void> {
    const guard = () => {
      if (this.stopped || !seen.isCurrent()) throw failure('pageChanged')
    }
    guard()
    if (platformAccountIdentity('wechat_mp', cookies) !== this.identity) throw failure('stranger')
    await this.options.save(cookies, guard)
  }

  private report(error: unknown): void {
    const shown = error instanceof UserFacingError ? error : failure('notSaved')
    if (shown.code === this.shownCode) return
    this.shownCode = shown.code
    this.options.onError?.(shown)
  }
}

const FAILURES = {
  pageChanged: ['SESSION_CHANGED', '公众号页面已变化，未保存本次登录'],
  stranger: [
    'PLATFORM_ACCOUNT_IDENTITY_CHANGED',
    '当前登录的不是原公众号，未覆盖原授权；请登录原账号，或回账号授权使用换绑',
  ],
  notSaved: ['VAULT_WRITE_FAILED', '公众号登录状态未保存，请回账号授权刷新登录'],
} as const

const failure = failuresFrom(FAILURES)

/** Whether a page of the back office shows itself to somebody who is signed in there. */
function showsLogin(address: string, cookies: readonly BrowserCookie[]): boolean {
  const page = parseWechatMpAddress(address)
  if (!page || wechatMpSessionNumber(page) === undefined) return false
  if (page.pathname !== '/cgi-bin/home' && !isWechatMpEditor(page)) return false
  const { backend, domains } = PLATFORM_AUTH_TARGETS.wechat_mp
  const reachesPage = (cookie: BrowserCookie) => {
    const domain = cookieDomain(cookie)
    const reachesHost = domain === backend || (!cookie.hostOnly && domain === domains[0])
    return reachesHost && coversPath(cookie, page.pathname)
  }
  return WECHAT_MP_LOGIN.every((name) =>
    cookies.some((cookie) => cookie.name === name && reachesPage(cookie)),
  )
}

/** Tells one login from the next, whatever order the browser lists its cookies in. */
function loginSignature(cookies: readonly BrowserCookie[]): string {
  const entries = cookies
    .filter(({ name }) => WECHAT_MP_LOGIN.includes(name))
    .map((cookie) => {
      const { name, path, value, expirationDate } = cookie
      // Sessions count finer than a cookie's file can hold: the last digits change on the way.
      const expiry = expirationDate === undefined ? null : Math.round(expirationDate)
      return JSON.stringify([name, cookieDomain(cookie), path, value, expiry])
    })
  return sha256(JSON.stringify(entries.toSorted()))
}
