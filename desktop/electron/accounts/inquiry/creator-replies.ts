import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { hasWords, memberAt } from '../../core/foreign-data.ts'
import { SOHU_ACCOUNT } from '../login-rules/login-cookies.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import type { LoginVerification } from '../login-rules/login-recognition.ts'
import { idText, messageText } from './platform-reply.ts'

/**
 * What the back offices of Dayu, Douyin, NetEase and Sohu say about a login. Their cookies alone prove
 * nothing. Nothing of a reply ever leaves here but the verdict, or the name that was asked for.
 */

export interface CreatorSessionVerdict extends LoginVerification {
  reason: string
}

const notReady = (reason: string): CreatorSessionVerdict => ({ ready: false, reason })
const ready = (reason: string): CreatorSessionVerdict => ({ ready: true, reason })

export function inspectDayuCreatorHtml(
  html: string,
  { includeIdentity = false } = {},
): CreatorSessionVerdict {
  const config = readDayuConfig(html)
  const signedIn = memberAt(config, 'isLogin')
  if (signedIn === false) return notReady('dayu_session_rejected')
  if (signedIn !== true) return notReady('dayu_check_unavailable')
  const creator = memberAt(config, 'wmid')
  if (typeof creator !== 'string' || !/^[\w-]{1,128}$/u.test(creator)) {
    return notReady('dayu_no_creator')
  }
  const verdict = ready('dayu_creator_verified')
  return includeIdentity ? { ...verdict, identityHash: sha256(`dayu:${creator}`) } : verdict
}

export function dayuNickname(html: string): unknown {
  if (!inspectDayuCreatorHtml(html).ready) return undefined
  const config = readDayuConfig(html)
  return memberAt(config, 'weMediaName') ?? memberAt(config, 'subjectname')
}

/**
 * The one object that the page's scripts assign to `globalConfig`. It stands on a single line. Texts of
 * the page may look the same, so only scripts count.
 */
function readDayuConfig(html: string): unknown {
  const [object, another] = scriptsOf(html).flatMap(dayuConfigsIn)
  if (object === undefined || another !== undefined) return undefined
  try {
    return JSON.parse(object)
  } catch {
    return undefined
  }
}

/**
 * The texts of the objects that a script assigns. The page may be made to stall its reader, so no part of
 * the script is searched again for the next assignment.
 */
function dayuConfigsIn(script: string): string[] {
  const configs: string[] = []
  const assignment = /var\s+globalConfig\s*=\s*(?=\{)/gu
  for (let match = assignment.exec(script); match; match = assignment.exec(script)) {
    if (!beginsStatement(script, match.index)) continue
    const rest = script.slice(assignment.lastIndex)
    const line = rest.slice(0, rest.search(/[\r\n]|$/u))
    const length = objectLength(line, rest)
    if (length > 0) configs.push(line.slice(0, length))
    // Where one object doesn't end, no later one of the same line does.
    assignment.lastIndex += length || line.length
  }
  return configs
}

function beginsStatement(script: string, index: number): boolean {
  const before = script.slice(0, index)
  const former = before.trimEnd()
  return former === '' || former.endsWith(';') || /[\r\n]/u.test(before.slice(former.length))
}

/** Up to the last brace of the line that a semicolon follows, perhaps on a later line; 0 without one. */
function objectLength(line: string, rest: string): number {
  for (let end = line.lastIndexOf('}'); end > 0; end = line.lastIndexOf('}', end - 1)) {
    if (/^\s*;/u.test(rest.slice(end + 1))) return end + 1
  }
  return 0
}

/** Goes through the page once, however many tags it leaves open. */
function scriptsOf(html: string): string[] {
  const closed = html.split(/<\/script\s*>/iu).slice(0, -1)
  return closed.flatMap((part) => {
    const opening = part.search(/<script\b/iu)
    const content = opening < 0 ? -1 : part.indexOf('>', opening)
    return content < 0 ? [] : [part.slice(content + 1)]
  })
}

const DOUYIN_REJECTIONS = [4, 8, 9, 10008, 20003]

export function inspectDouyinUserInfo(reply: unknown): CreatorSessionVerdict {
  const status = memberAt(reply, 'status_code')
  if (!Number.isInteger(status)) return notReady('douyin_check_unavailable')
  if (status !== 0) {
    const signedOut =
      DOUYIN_REJECTIONS.includes(status as number) ||
      /未登录|登录已过期|重新登录/u.test(messageText(memberAt(reply, 'status_msg')))
    return notReady(signedOut ? 'douyin_session_rejected' : 'douyin_check_unavailable')
  }
  const user = memberAt(reply, 'user') ?? null
  if (user === null) return notReady('douyin_session_rejected')
  if (!isRecord(user)) return notReady('douyin_check_unavailable')
  const ids = [user.uid, user.sec_uid, user.unique_id, user.short_id]
  return ids.some(isDouyinId) || hasWords(user.nickname)
    ? ready('douyin_creator_verified')
    : notReady('douyin_no_creator')
}

/** Accounts without one of these ids carry a zero in its place. */
function isDouyinId(id: unknown): boolean {
  return typeof id === 'number' ? id > 0 && id < Infinity : hasWords(id) && id.trim() !== '0'
}

export function inspectNeteaseNavinfo(reply: unknown): CreatorSessionVerdict {
  const code = memberAt(reply, 'code')
  if (!Number.isInteger(code)) return notReady('netease_check_unavailable')
  if (code === 100_021 || (memberAt(reply, 'data') ?? null) === null) {
    return notReady('netease_session_rejected')
  }
  const account = neteaseAccount(reply)
  if (![0, 1, 200].includes(code as number) || !account) {
    return notReady('netease_check_unavailable')
  }
  const id = account.wemediaId ?? account.wuid ?? account.userId
  return idText(id, /^[\w-]{1,64}$/u) === undefined
    ? notReady('netease_no_creator')
    : ready('netease_creator_verified')
}

export function neteaseNickname(reply: unknown): unknown {
  if (!inspectNeteaseNavinfo(reply).ready) return undefined
  const account = neteaseAccount(reply)
  return account?.tname ?? account?.nickName
}

function neteaseAccount(reply: unknown): Record<string, unknown> | undefined {
  return [memberAt(reply, 'data', 'user'), memberAt(reply, 'data')].find(isRecord)
}

/** One login may have several accounts; a cookie tells which of them the user has chosen. */
export function inspectSohuAccounts(
  reply: unknown,
  cookies: readonly BrowserCookie[],
): CreatorSessionVerdict {
  if (memberAt(reply, 'code') !== 2_000_000) return notReady('sohu_session_rejected')
  const accounts = sohuAccounts(reply)
  if (!accounts) return notReady('sohu_check_unavailable')
  if (accounts.length === 0) return notReady('sohu_no_creator')
  const chosen = chosenSohuAccount(accounts, cookies)
  if (!chosen) return notReady('sohu_select_creator')
  return chosen.status === 1 || chosen.status === 5
    ? ready('sohu_creator_verified')
    : notReady('sohu_creator_unavailable')
}

export function sohuNickname(reply: unknown, cookies: readonly BrowserCookie[]): unknown {
  if (!inspectSohuAccounts(reply, cookies).ready) return undefined
  return chosenSohuAccount(sohuAccounts(reply) ?? [], cookies)?.nickName
}

function sohuAccounts(reply: unknown): unknown[] | undefined {
  const groups = memberAt(reply, 'data', 'data')
  if (!Array.isArray(groups)) return undefined
  const lists = groups.map((group) => memberAt(group, 'accountInfos'))
  return lists.every(Array.isArray) ? lists.flat() : undefined
}

function chosenSohuAccount(
  accounts: unknown[],
  cookies: readonly BrowserCookie[],
): Record<string, unknown> | undefined {
  const choice = readSohuChoice(cookies)
  const id = idText(choice?.id, /./u)
  if (id === undefined) return undefined
  const [chosen, another] = accounts
    .filter(isRecord)
    .filter((account) => idText(account.id, /./u) === id && account.status === choice?.status)
  return another ? undefined : chosen
}

function readSohuChoice(cookies: readonly BrowserCookie[]): Record<string, unknown> | undefined {
  const [cookie, another] = cookies.filter(({ name }) => name === SOHU_ACCOUNT)
  if (!cookie || another) return undefined
  try {
    const choice: unknown = JSON.parse(decodeURIComponent(cookie.value))
    return isRecord(choice) ? choice : undefined
  } catch {
    return undefined
  }
}
