import { isRecord } from '#bridge/shapes.ts'
import {
  parseUserRecord,
  type Role,
  type UserRecord,
} from '../../../contracts/accounts/user-record.ts'
import { beijingDay, beijingFields } from '../../../domain/time/beijing-time.ts'

/** Reads a list of one role, which its rows needn't repeat. An account without a status is active. */
export function normalizeAccountList(reply: unknown, role: Role): UserRecord[] {
  const records: unknown[] = Array.isArray(reply) ? reply : []
  return records.flatMap((record) => {
    const account = isRecord(record) ? parseUserRecord({ role, ...record }) : undefined
    return account ? [{ ...account, status: account.status || 'active' }] : []
  })
}

export const isActive = ({ status }: UserRecord) => status === 'active'

/** What the search above a list of users looks at. */
export const nameAndPhone = ({ username, phone = '' }: UserRecord) => [`${username} ${phone}`]

/** The day in Beijing on which the account ends, as a date field takes it. Empty without one. */
export const expiryDate = ({ expiresAt }: UserRecord) => beijingFields(expiresAt).day

export const defaultExpiryDate = () => beijingDay(365)

/** The members of a form that differ from what it was filled with. */
export function changedFields<Fields extends object>(
  fields: Fields,
  before: Partial<Record<keyof Fields, unknown>>,
): Partial<Fields> {
  const changed = Object.entries(fields).filter(([name, value]) => {
    return value !== before[name as keyof Fields]
  })
  return Object.fromEntries(changed) as Partial<Fields>
}
