import { WECHAT_MP } from '../../core/settings/platforms.ts'
import { turnsAway, type SessionReply } from '../../core/session-request.ts'
import { wechatHomeRequest, wechatToken, type CreatorRequest } from '../inquiry/creator-requests.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import { wechatNickname } from '../inquiry/profile-replies.ts'
import { WECHAT_MP_HOME } from '../login-rules/wechat-mp-entry.ts'
import { stateVerdict, type LoginState, type SessionProbeVerdict } from './session-probe-verdict.ts'

const ACCEPT = 'text/html,application/xhtml+xml'

/**
 * WeChat has no request that tells who is signed in. Its entry sends a valid login on to a home page whose
 * address it makes up for the session; visitors stay and see the QR code.
 */
export async function probeWechatMpSession(
  ask: (request: CreatorRequest, maxBytes?: number) => Promise<SessionReply>,
): Promise<SessionProbeVerdict> {
  const { status, headers } = await ask({ url: WECHAT_MP_HOME, headers: { Accept: ACCEPT } })
  if (status === 200) {
    return {
      outcome: 'needs-live-fallback',
      reason: 'wechat_mp_entry_not_redirected',
      httpVerified: true,
    }
  }
  if (status === 401 || status === 403) return stateVerdict('wechat_mp', 'signed-out')
  const location = headers.get('location')
  if (!turnsAway(status) || !location || !URL.canParse(location, WECHAT_MP_HOME)) {
    return stateVerdict('wechat_mp', undefined)
  }
  const home = parseSecureAddress(new URL(location, WECHAT_MP_HOME).href)
  const request = home && wechatHomeRequest(home.href, ACCEPT)
  if (
    !request ||
    home.hostname !== WECHAT_MP.creatorHost ||
    !/^\/cgi-bin\/home\b/u.test(home.pathname)
  ) {
    return stateVerdict('wechat_mp', 'signed-out')
  }
  return stateVerdict(
    'wechat_mp',
    inspectWechatMpHomeHtml(await ask(request, 1024 * 1024), request),
  )
}

/** An expired session gets a page as well, only without an account in it. */
function inspectWechatMpHomeHtml(
  { status, text }: SessionReply,
  { url }: CreatorRequest,
): LoginState {
  if (turnsAway(status)) return 'signed-out'
  if (status !== 200) return undefined
  if (/"ret"\s*:\s*200003\b|\binvalid\s+session\b/iu.test(text)) return 'signed-out'
  if (wechatNickname(text) !== undefined) return 'signed-in'
  const session = new RegExp(`\\btoken\\s*[:=]\\s*["']?${wechatToken(url)}\\b`, 'u')
  const scripted = /\b(?:wx\.commonData|window\.wx)\b/u.test(text)
  return scripted && session.test(text) ? 'signed-in' : undefined
}
