import { isRecord } from '#bridge/shapes.ts'
import { findJson, membersOf } from '../../../core/foreign-data.ts'
import { YUANBAO } from '../../../core/settings/engines.ts'
import type { EngineState } from '../../catalogue/engine-state.ts'
import {
  cookieValue,
  isRefusal,
  isUserId,
  judgeJson,
  rejected,
  says,
  unavailable,
  verified,
  type AccountCheck,
  type Members,
  type ProbeAnswer,
} from '../../login-probe/account-check.ts'

const USER_FIELDS = ['hyUser', 'userId', 'uid', 'uin', 'openId', 'nickName', 'nickname', 'phone']

export function yuanbaoAccountCheck(state: EngineState): AccountCheck {
  const user = cookieValue(state, 'hy_user')
  const judge = judgeJson('yuanbao_http_unauthorized', judgeUserInfo)
  return {
    url: new URL('/api/getuserinfo', YUANBAO.startAddress).href,
    headers: {
      'X-Source': 'web',
      Referer: YUANBAO.startAddress,
      'X-ID': user,
      'T-UserID': user,
      'X-Token': cookieValue(state, 'hy_token'),
    },
    // It also refuses requests for reasons that have nothing to do with the login.
    judge: (reply) =>
      isRefusal(reply.status) && !blamesLogin(reply.text)
        ? unavailable('yuanbao_auth_ambiguous')
        : judge(reply),
    unavailable: 'yuanbao_probe_unavailable',
  }
}

function blamesLogin(text: string): boolean {
  const { error } = membersOf(findJson(text))
  return says(membersOf(error).message, /token|登录|login|unauth|expired/iu)
}

function judgeUserInfo(body: Members): ProbeAnswer | undefined {
  const user = isRecord(body.data) ? body.data : body
  if (isGuest(body) || isGuest(user) || body.loginType === 'anon')
    return rejected('yuanbao_not_logged_in')
  return !body.error && USER_FIELDS.some((field) => isUserId(user[field]))
    ? verified('yuanbao_user_verified')
    : undefined
}

function isGuest({ anonUser, AnonUser, isLogin }: Members): boolean {
  return anonUser === true || AnonUser === true || isLogin === false
}
