import type { PlatformKey } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { memberAt, percentDecoded } from '../../core/foreign-data.ts'
import { CSDN } from '../../core/settings/platforms.ts'
import {
  cookieDomain,
  isLiveCookie,
  type BrowserCookie,
} from '../outside-windows/browser-cookie.ts'
import { dayuNickname, neteaseNickname, sohuNickname } from './creator-replies.ts'
import { CSDN_LOGIN } from '../login-rules/login-cookies.ts'
import { isWithinDomains } from '../../core/outside-address.ts'
import { idText } from './platform-reply.ts'

/**
 * Where each platform's answer names the account. The readers take the parsed reply, or the text of a
 * page, and may find anything in it but a usable name.
 */
export const NICKNAMES: Record<
  PlatformKey,
  (reply: unknown, cookies: readonly BrowserCookie[]) => unknown
> = {
  zhihu: (reply) => memberAt(reply, 'name'),
  sohu: sohuNickname,
  netease: neteaseNickname,
  xiaohongshu: (reply) =>
    isXiaohongshuOk(reply)
      ? (memberAt(reply, 'data', 'userName') ?? memberAt(reply, 'data', 'nickName'))
      : undefined,
  ctrip(reply) {
    const account = ctripAccount(reply)
    return account?.nickName ?? account?.userName
  },
  toutiao: (reply) =>
    memberAt(reply, 'code') === 0
      ? (memberAt(reply, 'data', 'media', 'name') ?? memberAt(reply, 'data', 'user', 'screen_name'))
      : undefined,
  baijiahao: (reply) =>
    memberAt(reply, 'errno') === 0 ? memberAt(reply, 'data', 'user', 'name') : undefined,
  dayu: (html) => dayuNickname(String(html)),
  wechat_mp: (html) => wechatNickname(String(html)),
  bilibili: (reply) =>
    memberAt(reply, 'code') === 0 && memberAt(reply, 'data', 'isLogin') === true
      ? memberAt(reply, 'data', 'uname')
      : undefined,
  csdn: (reply) =>
    memberAt(reply, 'code') === 200
      ? (memberAt(reply, 'data', 'nickname') ?? memberAt(reply, 'data', 'username'))
      : undefined,
  douyin: (reply) =>
    memberAt(reply, 'status_code') === 0 ? memberAt(reply, 'user', 'nickname') : undefined,
}

/** Platforms that keep the name in cookies too, for when their answer has none. */
export const COOKIE_NICKNAMES: Partial<
  Record<PlatformKey, (cookies: readonly BrowserCookie[], nowMs: number) => string | undefined>
> = { csdn: csdnCookieNickname }

/** The id of the account that is signed in, on the platforms whose server is asked for it. */
export const ACCOUNT_IDS = {
  zhihu: (reply: unknown) => idText(memberAt(reply, 'id'), /^[0-9a-f]{32}$/iu)?.toLowerCase(),
  toutiao: (reply: unknown) =>
    memberAt(reply, 'code') === 0
      ? idText(memberAt(reply, 'data', 'user', 'id'), /^\d{1,20}$/u)
      : undefined,
  baijiahao: (reply: unknown) =>
    memberAt(reply, 'errno') === 0
      ? idText(memberAt(reply, 'data', 'user', 'userid'), /^\d{1,20}$/u)
      : undefined,
  xiaohongshu(reply: unknown) {
    const id = memberAt(reply, 'data', 'userId')
    const usable = isXiaohongshuOk(reply) && (typeof id === 'string' || isWhole(id, 0))
    return usable ? idText(id, /^[\w-]{1,128}$/u) : undefined
  },
}

function isXiaohongshuOk(reply: unknown): boolean {
  const result = memberAt(reply, 'result')
  const success = memberAt(reply, 'success')
  return success === true ? (result ?? 0) === 0 : success !== false && result === 0
}

/** The account in Ctrip's answer, there only while somebody is signed in. */
export function ctripAccount(reply: unknown): Record<string, unknown> | undefined {
  const errors = memberAt(reply, 'ResponseStatus', 'Errors')
  const failed = Array.isArray(errors) && errors.length > 0
  if (memberAt(reply, 'ResponseStatus', 'Ack') !== 'Success' || failed) return undefined
  const account = memberAt(reply, 'userInfo')
  const id = isRecord(account) && typeof account.uid === 'string' ? account.uid : ''
  return /^[\w-]{1,64}$/u.test(id) ? (account as Record<string, unknown>) : undefined
}

/** The one name that WeChat's home page mentions. A page with several can't tell whose it is. */
export function wechatNickname(html: string): string | undefined {
  const literals = html.matchAll(/\bnick_name\s*:\s*("(?:\\.|[^"\\\r\n]){1,200}")/gu)
  try {
    const names = new Set([...literals].map(([, literal]) => JSON.parse(literal!) as string))
    return names.size === 1 ? [...names][0] : undefined
  } catch {
    return undefined
  }
}

/** They count only beside those of a login. */
function csdnCookieNickname(cookies: readonly BrowserCookie[], nowMs: number): string | undefined {
  const own = cookies.filter(
    (cookie) =>
      isWithinDomains(cookieDomain(cookie), CSDN.loginDomains) && isLiveCookie(cookie, nowMs),
  )
  const valuesOf = (wanted: string) => [
    ...new Set(own.filter(({ name }) => name === wanted).map(({ value }) => value)),
  ]
  if (CSDN_LOGIN.some((name) => valuesOf(name).length === 0)) return undefined
  for (const values of [valuesOf('UserNick'), valuesOf('UserName')]) {
    const name = values.length === 1 ? platformProfileName(percentDecoded(values[0]!)) : undefined
    if (name !== undefined) return name
  }
  return undefined
}

// Control characters, and marks that are invisible or change the direction of a text.
// oxlint-disable-next-line no-control-regex -- it looks for control characters
const INVISIBLE = /[\0-\x1f\x7f\u200b-\u200f\u202a-\u202e\u2066-\u2069]/gu

/** A name fit to be shown and stored, if the platform gave one. */
export function platformProfileName(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const name = value.normalize('NFC').replace(/\s+/gu, ' ').replace(INVISIBLE, '').trim()
  return name !== '' && name.length <= 60 ? name : undefined
}
