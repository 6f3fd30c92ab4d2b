import type { UserRecord } from '../../contracts/accounts/user-record.ts'

export function accountExpiry({ expiresAt, remainingDays = 0 }: UserRecord): {
  text: string
  expired: boolean
} {
  if (!expiresAt) return { text: '永久有效', expired: false }
  if (remainingDays <= 0) return { text: '已过期', expired: true }
  return { text: `剩余 ${remainingDays} 天`, expired: false }
}
