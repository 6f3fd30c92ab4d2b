import type { Session } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import { sessionRequest } from '../../core/session-request.ts'
import { mediaAccountDigest } from '../vault/account-identity.ts'
import { SOHU_ACCOUNT } from '../login-rules/login-cookies.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import {
  ACCEPT_JSON,
  CREATOR_REQUESTS,
  wechatHomeRequest,
  type CreatorRequest,
} from './creator-requests.ts'
import {
  backendCookies,
  hasCreatorCredential,
  hasCreatorSession,
  sohuAccountHeaders,
} from './creator-session.ts'
import { ACCOUNT_IDS, COOKIE_NICKNAMES, NICKNAMES, platformProfileName } from './profile-replies.ts'

/** Both readers ask the platform through the login's own session, and never fail. */
export interface ProfileReadOptions {
  timeoutMs?: number
  maxBytes?: number
  signal?: AbortSignal
  request?: typeof sessionRequest
}

/** The name by which the platform knows the account. `address` is the page that the login ended on. */
export async function readPlatformProfileName(
  session: Session,
  platform: PlatformKey,
  address: string,
  options: ProfileReadOptions = {},
): Promise<string | undefined> {
  const nowMs = Date.now()
  const held: BrowserCookie[] = await session.cookies.get({}).catch(() => [])
  const cookies = hasCreatorSession(platform) ? backendCookies(platform, held, nowMs) : held
  const request = nicknameRequest(platform, address, cookies, nowMs)
  if (!request) return undefined
  const reply = await readPlatformReply(session, request, options)
  const name = platformProfileName(NICKNAMES[platform](reply, cookies))
  return name ?? COOKIE_NICKNAMES[platform]?.(cookies, nowMs)
}

function nicknameRequest(
  platform: PlatformKey,
  address: string,
  cookies: readonly BrowserCookie[],
  nowMs: number,
): CreatorRequest | undefined {
  if (platform === 'wechat_mp') return wechatHomeRequest(address, 'text/html')
  const request: CreatorRequest = CREATOR_REQUESTS[platform]
  if (platform !== 'sohu') return request
  const chosen = cookies.some(({ name }) => name === SOHU_ACCOUNT)
  return chosen && hasCreatorCredential(platform, cookies, nowMs)
    ? { ...request, headers: sohuAccountHeaders(cookies) }
    : undefined
}

/** The platforms whose server names the account of a login by its id. */
export type ApiIdentityPlatform = keyof typeof ACCOUNT_IDS

export function hasPlatformApiIdentityReader(platform: string): platform is ApiIdentityPlatform {
  return Object.hasOwn(ACCOUNT_IDS, platform)
}

/** The media account behind a login, as a digest. */
export async function readPlatformAccountIdentityHash(
  session: Session,
  platform: ApiIdentityPlatform,
  options: ProfileReadOptions = {},
): Promise<string | undefined> {
  const reply = await readPlatformReply(session, CREATOR_REQUESTS[platform], options)
  const id = ACCOUNT_IDS[platform](reply)
  return id === undefined ? undefined : mediaAccountDigest(platform, id)
}

/** What the platform answers with success: its JSON, or the text of a page. */
export async function readPlatformReply(
  session: Session,
  request: CreatorRequest,
  options: ProfileReadOptions,
): Promise<unknown> {
  const { timeoutMs = 5000, maxBytes = 1024 * 1024, signal } = options
  let text: string
  try {
    const reply = await (options.request ?? sessionRequest)(session, {
      ...request,
      headers: { ...ACCEPT_JSON, ...request.headers },
      timeoutMs,
      maxBytes,
      signal,
    })
    if (reply.status < 200 || reply.status > 299) return undefined
    text = reply.text
  } catch {
    return undefined
  }
  try {
    return JSON.parse(text)
  } catch {
    return text // two platforms answer with a page
  }
}
