/*
 * Builds the request that shows whether a saved DeepSeek login still holds, and judges its reply.
 * The token is taken from the page's saved storage and sent as a bearer header. The JSON reply
 * then becomes rejected, unavailable or verified, or stays undecided as undefined. Signs of
 * rejection are checked first, so they win even when the code is 0.
 */
import { findJson, membersOf } from '../../../core/foreign-data.ts'
import { DEEPSEEK } from '../../../core/settings/engines.ts'
import { isVoidValue } from '../../catalogue/engine-session.ts'
import type { EngineState } from '../../catalogue/engine-state.ts'
import {
  judgeJson,
  rejected,
  says,
  unavailable,
  verified,
  type AccountCheck,
  type Members,
  type ProbeAnswer,
} from '../../login-probe/account-check.ts'

const REJECTION_CODES: unknown[] = [40_001, 40_002, 40_003, 401]
const REJECTION = /(?:missing|invalid)\s*token|not\s*login|未登录|登录已过期|重新登录/iu
const USER_FIELDS = ['id', 'user_id', 'email', 'mobile_number', 'id_profile']

export function deepseekAccountCheck(state: EngineState): AccountCheck {
  const { origin } = new URL(DEEPSEEK.startAddress)
  // Without a usable token this is undefined, and so is the Authorization value, instead of the
  // text "Bearer undefined".
  const token = findBearerToken(state)
  return {
    url: `${origin}/api/v0/users/current`,
    headers: {
      Origin: origin,
      Referer: DEEPSEEK.startAddress,
      Authorization: token && `Bearer ${token}`,
    },
    judge: judgeJson('deepseek_http_unauthorized', judgeCurrentUser),
    unavailable: 'deepseek_probe_unavailable',
  }
}

function judgeCurrentUser({ code, msg, data: given }: Members): ProbeAnswer | undefined {
  const data = membersOf(given)
  const message = msg || data.biz_msg
  if (REJECTION_CODES.includes(code) || says(message, REJECTION) || saysTokenExpired(message)) {
    return rejected('deepseek_token_rejected')
  }
  if (code !== 0) return undefined
  if (data.biz_code !== undefined && data.biz_code !== 0)
    return unavailable('deepseek_biz_unavailable')
  // The user may be nested in biz_data or lie directly in data. One filled field is enough; an
  // empty string or 0 doesn't count.
  const user = membersOf(data.biz_data ?? data)
  return USER_FIELDS.some((field) => user[field])
    ? verified('deepseek_user_verified')
    : unavailable('deepseek_empty_user')
}

function saysTokenExpired(message: unknown): boolean {
  const words = typeof message === 'string' ? message.toLowerCase() : ''
  // The order matters: "token has expired" matches, "expired token" doesn't.
  return words.includes('token') && words.includes('expired', words.indexOf('token'))
}

/** The page keeps it bare, or wrapped in a JSON object. */
function findBearerToken({ localStorage, sessionStorage }: EngineState): string | undefined {
  // All keys of localStorage come before those of sessionStorage, and the first value that isn't
  // void wins.
  return [localStorage, sessionStorage]
    .flatMap((storage) =>
      ['userToken', 'token', 'ds_auth_token'].map((key) => storage[key]?.trim() ?? ''),
    )
    .map((stored) => (stored.startsWith('{') ? unwrap(stored) : stored))
    .find((token) => !isVoidValue(token))
}

function unwrap(stored: string): string {
  const { value, token } = membersOf(findJson(stored))
  const inner = value ?? token
  return typeof inner === 'string' ? inner.trim() : ''
}
