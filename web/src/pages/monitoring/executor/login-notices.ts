import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import { HOUR_MS } from '../../../domain/time/durations.ts'
import { localTime } from '../../../domain/time/local-time.ts'

const URGENT_MS = 24 * HOUR_MS
const NOTICE_MS = 72 * HOUR_MS

export const UNTRIED_LOGIN = '尚无成功提问记录，建议先确认登录可用'

/** What to say of a login that has ended or soon will. Nothing while its end is far or unknown. */
export function loginExpiryNotice({ authExpiresAt }: EngineLoginSnapshot, now = Date.now()) {
  const remainingMs = Date.parse(authExpiresAt) - now
  if (Number.isNaN(remainingMs) || remainingMs > NOTICE_MS) return undefined
  const text =
    remainingMs <= 0
      ? '登录凭证已到期（基于 cookie 到期日的估计），请重新登录'
      : `登录凭证将于 ${localTime(authExpiresAt)} 到期（基于 cookie 到期日的估计），请及时重新登录`
  return { text, isUrgent: remainingMs <= URGENT_MS }
}
