import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { isActive } from '../shared/account-list.ts'

export const ACCOUNT_STATUS_LABELS = ['正常', '已停用', '已到期'] as const

/** Here every account is expected to have an expiry: one without counts as run out. */
export function isAccountEffective(account: UserRecord): boolean {
  return isActive(account) && Date.parse(account.expiresAt ?? '') > Date.now()
}

export function accountStatusLabel(account: UserRecord): (typeof ACCOUNT_STATUS_LABELS)[number] {
  if (!isActive(account)) return '已停用'
  return isAccountEffective(account) ? '正常' : '已到期'
}
