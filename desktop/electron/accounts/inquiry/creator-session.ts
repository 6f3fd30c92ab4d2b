import type { Session } from 'electron'
import { DAYU, DOUYIN, NETEASE, SOHU } from '../../core/settings/platforms.ts'
import { sessionRequest, turnsAway } from '../../core/session-request.ts'
import {
  DOUYIN_LOGIN,
  SOHU_CREDENTIALS,
  SOHU_HEADERS,
  SOHU_LOGIN,
} from '../login-rules/login-cookies.ts'
import {
  cookieDomain,
  coversPath,
  isLiveCookie,
  type BrowserCookie,
} from '../outside-windows/browser-cookie.ts'
import {
  inspectDayuCreatorHtml,
  inspectDouyinUserInfo,
  inspectNeteaseNavinfo,
  inspectSohuAccounts,
  type CreatorSessionVerdict,
} from './creator-replies.ts'
import { ACCEPT_JSON, CREATOR_REQUESTS } from './creator-requests.ts'
import { LoginInquiry, type PlatformAnswer } from './login-inquiry.ts'

/** The platforms that judge a login by their back office, not by its cookies. */
export type CreatorPlatform = 'dayu' | 'douyin' | 'netease' | 'sohu'

/** How a platform's back office is asked, and how its answer is read. */
interface BackOffice {
  host: string
  /** Domains whose cookies reach the host, besides its own. */
  cookieDomains: readonly string[]
  /** Without a cookie of one of these names nobody is signed in; where none is named, any may do it. */
  loginCookies?: readonly string[]
  /** The cookies that say anything about the login, where others change with every page. */
  telling?: readonly string[]
  headers?: (cookies: readonly BrowserCookie[]) => Record<string, string>
  maxBytes: number
  /** Where it is missing, every successful answer is read. */
  contentType?: RegExp
  /** A refused or failed request counts as an answer. Sohu's say nothing about the login. */
  answersByStatus: boolean
  read: (
    text: string,
    cookies: readonly BrowserCookie[],
    options: { includeIdentity: boolean },
  ) => CreatorSessionVerdict
}

const BACK_OFFICES: Record<CreatorPlatform, BackOffice> = {
  dayu: {
    host: DAYU.creatorHost,
    cookieDomains: DAYU.loginDomains.slice(0, 1),
    maxBytes: 1024 * 1024,
    contentType: /^text\/html\b/iu,
    answersByStatus: true,
    read: (html, _cookies, options) => inspectDayuCreatorHtml(html, options),
  },
  douyin: {
    host: DOUYIN.creatorHost,
    cookieDomains: DOUYIN.loginDomains.slice(0, 1),
    loginCookies: DOUYIN_LOGIN,
    headers: () => ACCEPT_JSON,
    maxBytes: 256 * 1024,
    contentType: /^application\/json\b/iu,
    answersByStatus: true,
    read: (text) => inspectDouyinUserInfo(JSON.parse(text)),
  },
  netease: {
    host: NETEASE.creatorHost,
    cookieDomains: NETEASE.loginDomains,
    maxBytes: 256 * 1024,
    contentType: /^application\/json\b/iu,
    answersByStatus: true,
    read: (text) => inspectNeteaseNavinfo(JSON.parse(text)),
  },
  sohu: {
    host: SOHU.creatorHost,
    cookieDomains: SOHU.loginDomains,
    loginCookies: SOHU_LOGIN,
    telling: [...SOHU_CREDENTIALS, ...SOHU_HEADERS, 'ppmdig', 'ppinfo', 'umab_user_id'],
    headers: sohuAccountHeaders,
    maxBytes: 512 * 1024,
    answersByStatus: false,
    read: (text, cookies) => inspectSohuAccounts(JSON.parse(text), cookies),
  },
}

export function hasCreatorSession(platform: string): platform is CreatorPlatform {
  return Object.hasOwn(BACK_OFFICES, platform)
}

/** The cookies that the browser would send to the platform's back office. */
export function backendCookies(
  platform: CreatorPlatform,
  cookies: readonly BrowserCookie[],
  nowMs: number,
): BrowserCookie[] {
  const { host, cookieDomains } = BACK_OFFICES[platform]
  const path = new URL(CREATOR_REQUESTS[platform].url).pathname
  return cookies.filter((cookie) => {
    const domain = cookieDomain(cookie)
    const reaches = domain === host || (!cookie.hostOnly && cookieDomains.includes(domain))
    return reaches && coversPath(cookie, path) && isLiveCookie(cookie, nowMs)
  })
}

/** Whether somebody may be signed in there at all. */
export function hasCreatorCredential(
  platform: CreatorPlatform,
  cookies: readonly BrowserCookie[],
  nowMs: number,
): boolean {
  const { loginCookies } = BACK_OFFICES[platform]
  return backendCookies(platform, cookies, nowMs).some(
    ({ name }) => loginCookies?.includes(name) ?? true,
  )
}

export function sohuAccountHeaders(cookies: readonly BrowserCookie[]): Record<string, string> {
  const headers: Record<string, string> = {}
  for (const header of SOHU_HEADERS) {
    const [cookie, another] = cookies.filter(({ name }) => name === header)
    if (cookie && !another) headers[header] = cookie.value
  }
  return headers
}

export interface CreatorSessionOptions {
  now?: () => number
  timeoutMs?: number
  /** Names the media account too, where the platform tells it. */
  includeIdentity?: boolean
  request?: typeof sessionRequest
}

/** Lets the platform's back office judge the login that a browser session holds. */
export class CreatorSessionInspector {
  private readonly platform: CreatorPlatform
  private readonly session: Session
  private readonly options: Required<CreatorSessionOptions>
  private readonly inquiry: LoginInquiry<CreatorSessionVerdict>

  constructor(
    platform: CreatorPlatform,
    session: Session,
    {
      now = Date.now,
      timeoutMs = 5000,
      includeIdentity = false,
      request = sessionRequest,
    }: CreatorSessionOptions = {},
  ) {
    this.platform = platform
    this.session = session
    this.options = { now, timeoutMs, includeIdentity, request }
    this.inquiry = new LoginInquiry({
      now,
      whileAsking: () => this.notReady('check_unavailable'),
    })
  }

  /** Takes the session's present cookies. Never fails: what can't be found out is a verdict as well. */
  async inspect(cookies: readonly BrowserCookie[]): Promise<CreatorSessionVerdict> {
    const nowMs = this.options.now()
    if (!hasCreatorCredential(this.platform, cookies, nowMs)) {
      return this.notReady('credential_missing')
    }
    const { telling } = BACK_OFFICES[this.platform]
    const sent = backendCookies(this.platform, cookies, nowMs).filter(
      ({ name }) => telling?.includes(name) ?? true,
    )
    return this.inquiry.ask(sent, (signal) => this.askPlatform(sent, signal))
  }

  dispose(): void {
    this.inquiry.dispose()
  }

  private async askPlatform(
    cookies: readonly BrowserCookie[],
    signal: AbortSignal,
  ): Promise<PlatformAnswer<CreatorSessionVerdict>> {
    const { headers, maxBytes, contentType, answersByStatus, read } = BACK_OFFICES[this.platform]
    const { timeoutMs, includeIdentity, request } = this.options
    let lasting = answersByStatus
    try {
      const reply = await request(this.session, {
        ...CREATOR_REQUESTS[this.platform],
        headers: headers?.(cookies),
        redirect: 'manual',
        timeoutMs,
        maxBytes,
        signal,
      })
      if (answersByStatus && turnsAway(reply.status)) {
        return { answer: this.notReady('session_rejected'), lasting }
      }
      const readable = contentType
        ? reply.status === 200 && contentType.test(reply.headers.get('content-type') ?? '')
        : reply.status >= 200 && reply.status < 300
      if (readable) {
        return { answer: read(reply.text, cookies, { includeIdentity }), lasting: true }
      }
    } catch (error) {
      lasting &&= (error as Error).name !== 'TimeoutError'
    }
    return { answer: this.notReady('check_unavailable'), lasting }
  }

  private notReady(reason: string): CreatorSessionVerdict {
    return { ready: false, reason: `${this.platform}_${reason}` }
  }
}
