import { QWEN } from '../../../core/settings/engines.ts'
import type { EngineState } from '../../catalogue/engine-state.ts'
import {
  cookieValue,
  judgeJson,
  rejected,
  says,
  verified,
  type AccountCheck,
  type Members,
  type ProbeAnswer,
} from '../../login-probe/account-check.ts'

const [OLDER_HOST, MAIN_HOST, INTERNATIONAL_HOST] = QWEN.chatHosts

/** The international site has accounts of its own. */
export function qwenAccountCheck(state: EngineState): AccountCheck {
  if (state.origin === `https://${INTERNATIONAL_HOST}`) return internationalCheck(state)
  const origin = state.origin === `https://${OLDER_HOST}` ? state.origin : `https://${MAIN_HOST}`
  return {
    url: `https://${QWEN.sessionApiHost}/dialog/session/list`,
    body: JSON.stringify({ pageNo: 1, pageSize: 1 }),
    headers: {
      'Content-Type': 'application/json',
      'X-Platform': 'pc_tongyi',
      Origin: origin,
      Referer: `${origin}/`,
      'X-XSRF-TOKEN': cookieValue(state, 'XSRF-TOKEN'),
    },
    judge: judgeJson('qwen_http_unauthorized', judgeSessionList),
    unavailable: 'qwen_probe_unavailable',
  }
}

function judgeSessionList({
  success,
  httpCode,
  errorCode,
  errorMsg,
}: Members): ProbeAnswer | undefined {
  if (success === true) return verified('qwen_session_verified')
  const isGuest =
    httpCode === 401 ||
    errorCode === 'NOT_LOGIN' ||
    says(errorMsg || errorCode, /未登录|登录已过期|重新登录|not[_\s-]*login/iu)
  return isGuest ? rejected('qwen_not_login') : undefined
}

function internationalCheck({ origin, localStorage }: EngineState): AccountCheck {
  const token = localStorage.token?.trim()
  return {
    url: `${origin}/api/v1/auths/`,
    headers: { Referer: `${origin}/`, Authorization: token && `Bearer ${token}` },
    judge: judgeJson('qwen_intl_unauthorized', (user) => {
      if (user.role === 'guest' || user.is_anonymous === true) return rejected('qwen_intl_guest')
      return says(user.id, /\S/u) ? verified('qwen_intl_verified') : undefined
    }),
    unavailable: 'qwen_intl_unavailable',
  }
}
