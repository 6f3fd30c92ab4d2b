import { isRecord } from '#bridge/shapes.ts'
import { DOUBAO } from '../../../core/settings/engines.ts'
import {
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

const SESSION_EXPIRED = 13

export function doubaoAccountCheck(): AccountCheck {
  return {
    url: new URL('/passport/account/info/v2/?aid=497858', DOUBAO.startAddress).href,
    headers: { Referer: DOUBAO.startAddress },
    judge: judgeJson('doubao_http_unauthorized', judgeAccountInfo),
    unavailable: 'doubao_probe_unavailable',
  }
}

function judgeAccountInfo({ message, data }: Members): ProbeAnswer | undefined {
  if (!isRecord(data)) return undefined
  if (message === 'success') {
    return isUserId(data.user_id ?? data.user_id_str)
      ? verified('doubao_user_verified')
      : unavailable('doubao_empty_user')
  }
  const hasExpired =
    Number(data.error_code) === SESSION_EXPIRED ||
    says(data.description, /会话过期|重新登录|未登录|not\s*login/iu)
  return message === 'error' && hasExpired ? rejected('doubao_session_rejected') : undefined
}
