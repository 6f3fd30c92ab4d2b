import type { PlatformAccountRecord } from '../../../../contracts/media/platform-account.ts'
import {
  formatQualificationTime,
  qualificationVerdict,
} from '../../../../features/platform-accounts/qualification.ts'

interface QualificationBadge {
  label: string
  detail: string
  blocked: boolean
}

const BLOCKED_LABELS = new Map([
  ['SH_REALNAME_REQUIRED', '未实名 · 暂不可发'],
  ['CSDN_REALNAME_REQUIRED', '未实名 · 暂不可发'],
  ['NE_ACCOUNT_SETUP_REQUIRED', '未入驻/未上线'],
])

/** Nothing while nobody knows whether the account may publish. */
export function qualificationBadge(account: PlatformAccountRecord): QualificationBadge | undefined {
  const verdict = qualificationVerdict(account)
  if (verdict) {
    const { stale, short, notice } = verdict
    const current = BLOCKED_LABELS.get(account.qualificationCode) ?? `${short} · 暂不可发`
    return { label: stale ? `曾检出：${short}` : current, detail: notice, blocked: true }
  }
  if (account.qualificationState !== 'clear') return undefined
  const time = formatQualificationTime(account.qualificationAt)
  const detail = `${time && `最近核验通过（${time}），`}账号实名与发布资格正常`
  return { label: '已实名 · 可发布', detail, blocked: false }
}
