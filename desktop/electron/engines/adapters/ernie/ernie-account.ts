import { findJson, membersOf } from '../../../core/foreign-data.ts'
import { turnsAway, type SessionReply } from '../../../core/session-request.ts'
import { ERNIE } from '../../../core/settings/engines.ts'
import {
  isRefusal,
  rejected,
  unavailable,
  verified,
  type AccountCheck,
  type ProbeAnswer,
} from '../../login-probe/account-check.ts'

/** It has no account service to ask; its start page carries the user in a script element. */
export function ernieAccountCheck(): AccountCheck {
  return {
    url: ERNIE.startAddress,
    headers: { Accept: 'text/html,application/xhtml+xml' },
    judge: judgeHomePage,
    unavailable: 'ernie_probe_unavailable',
  }
}

function judgeHomePage({ status, headers, text }: SessionReply): ProbeAnswer | undefined {
  if (isRefusal(status)) return rejected('ernie_http_unauthorized')
  if (turnsAway(status)) {
    const target = headers.get('location')?.toLowerCase() ?? ''
    const isLogin = target.includes(ERNIE.accountHost) || target.includes('login')
    return isLogin ? rejected('ernie_login_redirect') : unavailable('ernie_redirect_unavailable')
  }
  if (status !== 200 || !text) return undefined
  const [content, second] = baseDataScripts(text)
  if (content === undefined || second !== undefined) return unavailable('ernie_basedata_missing')
  const data = findJson(content)
  if (data === undefined) return unavailable('ernie_basedata_invalid')
  const { isUserLogin } = membersOf(membersOf(data).userInfo)
  if (isUserLogin === 1 || isUserLogin === true) return verified('ernie_user_verified')
  return isUserLogin === 0 || isUserLogin === false ? rejected('ernie_not_login') : undefined
}

/** Reads every character once, however many tags are left open. */
function* baseDataScripts(html: string): Generator<string> {
  const opening = /<script\b[^>]*>?/giu
  const closing = /<\/script\s*>/giu
  for (let tag = opening.exec(html); tag; tag = opening.exec(html)) {
    if (!/\bname=(["'])aiTabFrameBaseData\1/iu.test(tag[0])) continue
    closing.lastIndex = opening.lastIndex
    const end = closing.exec(html)
    if (!end) return
    yield html.slice(opening.lastIndex, end.index)
    opening.lastIndex = closing.lastIndex
  }
}
