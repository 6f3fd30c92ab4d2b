import type { PlatformKey } from '#bridge/platforms.ts'
import { memberAt } from '../../core/foreign-data.ts'
import { CSDN } from '../../core/settings/platforms.ts'
import { CREATOR_REQUESTS, type CreatorRequest } from '../inquiry/creator-requests.ts'
import type { CreatorPlatform } from '../inquiry/creator-session.ts'
import { idText, messageText } from '../inquiry/platform-reply.ts'
import { ACCOUNT_IDS, ctripAccount } from '../inquiry/profile-replies.ts'
import type { LoginState } from './session-probe-verdict.ts'

interface DirectProbe {
  request: CreatorRequest
  /** Reads a successful answer; it may hold anything. */
  read: (reply: Record<string, unknown>) => LoginState
  /** What to say when it couldn't be asked, in place of the usual. */
  unavailable?: string
}

export type DirectPlatform = Exclude<PlatformKey, CreatorPlatform | 'wechat_mp'>

/** The platforms where one request tells whether a login still holds. */
export const DIRECT_PROBES: Record<DirectPlatform, DirectProbe> = {
  zhihu: {
    request: CREATOR_REQUESTS.zhihu,
    read({ error, ...reply }) {
      const message = messageText(memberAt(error, 'name'), memberAt(error, 'message'))
      const refused =
        memberAt(error, 'code') === 100 || /AuthenticationInvalid|未登录|重新登录/iu.test(message)
      return state(refused, ACCOUNT_IDS.zhihu(reply))
    },
  },
  bilibili: {
    request: CREATOR_REQUESTS.bilibili,
    read({ code, data }) {
      if (!Number.isInteger(code)) return undefined
      const signedIn = memberAt(data, 'isLogin')
      const account = memberAt(data, 'mid') || memberAt(data, 'uname')
      return state(code === -101 || signedIn === false, code === 0 && signedIn === true && account)
    },
  },
  toutiao: {
    request: CREATOR_REQUESTS.toutiao,
    read({ code, message, data }) {
      if (!Number.isInteger(code)) return undefined
      const refused =
        code === 100_004 || /not\s*login|未登录|登录已过期|重新登录/iu.test(messageText(message))
      const id = memberAt(data, 'user', 'id') ?? memberAt(data, 'media', 'id')
      return state(refused, code === 0 && idText(id, /^\d{1,20}$/u))
    },
  },
  xiaohongshu: {
    request: CREATOR_REQUESTS.xiaohongshu,
    read(reply) {
      const { result, success, code, msg } = reply
      const refused =
        success === false &&
        (code === -1 || /登录已过期|未登录|重新登录|not\s*login/iu.test(messageText(msg)))
      return state(result === -100 || refused, ACCOUNT_IDS.xiaohongshu(reply))
    },
  },
  baijiahao: {
    request: CREATOR_REQUESTS.baijiahao,
    read(reply) {
      const { errno, errmsg } = reply
      if (!Number.isInteger(errno)) return undefined
      const refused =
        errno === 10_001_401 || /已退出|未登录|重新登录|not\s*login/iu.test(messageText(errmsg))
      return state(refused, ACCOUNT_IDS.baijiahao(reply))
    },
  },
  ctrip: {
    request: CREATOR_REQUESTS.ctrip,
    read(reply) {
      const errors = memberAt(reply, 'ResponseStatus', 'Errors')
      const refused =
        memberAt(reply, 'ResponseStatus', 'Ack') === 'Failure' &&
        Array.isArray(errors) &&
        errors.some((error) =>
          /uid is empty|auth|not\s*login|未登录|登录.*过期|invalid\s*token/isu.test(
            messageText(memberAt(error, 'Message'), memberAt(error, 'ErrorCode')),
          ),
        )
      return state(refused, ctripAccount(reply))
    },
  },
  csdn: {
    request: {
      url: `https://${CSDN.messageApiHost}/v1/web/message/view/unread`,
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Origin: `https://${CSDN.creatorHost}`,
        Referer: `https://${CSDN.creatorHost}/`,
      },
      body: '{}',
    },
    unavailable: 'csdn_unread_unavailable',
    read({ code, status, message, msg }) {
      const refused =
        status === false &&
        /login\s*expired|not\s*logon|未登录|重新登录/iu.test(messageText(message, msg))
      return state(String(code) === '1003' || refused, status === true || String(code) === '200')
    },
  },
}

function state(refused: boolean, account: unknown): LoginState {
  if (refused) return 'signed-out'
  return account ? 'signed-in' : undefined
}
