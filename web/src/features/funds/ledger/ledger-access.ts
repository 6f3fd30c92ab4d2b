import { rolesCreatableBy } from '../../../contracts/accounts/roles.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'

/** Everybody may read their own ledgers, and those of the accounts that they manage. */
export function canViewLedgerOf(
  actor: Pick<UserRecord, 'id' | 'role'>,
  target: Pick<UserRecord, 'id' | 'role' | 'agentId' | 'partnerId'>,
): boolean {
  if (actor.id === target.id) return true
  if (!rolesCreatableBy(actor.role).includes(target.role)) return false
  if (actor.role === 'platform') return true
  return actor.id === (actor.role === 'agent' ? target.agentId : target.partnerId)
}
