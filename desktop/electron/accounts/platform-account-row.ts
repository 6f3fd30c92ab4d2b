import { isAccountId } from '#bridge/identifiers.ts'
import type { PlatformAccountRow } from '#bridge/platform-auth-channel.ts'
import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, isText, isWhole, oneOf } from '#bridge/shapes.ts'
import { authFailure } from './auth-failures.ts'

const isString = (value: unknown) => typeof value === 'string'
const isCount = (value: unknown) => isWhole(value, 0)

const FIELDS: Record<keyof PlatformAccountRow, (value: unknown) => boolean> = {
  id: isAccountId,
  accountId: isAccountId,
  platformKey: isPlatformKey,
  accountName: (value) => isText(value, 0, 100),
  authType: oneOf(['cookie']),
  status: oneOf(['active', 'expired', 'unbound']),
  bound: (value) => typeof value === 'boolean',
  boundAt: isString,
  updatedAt: isString,
  lastPublished: isString,
  publishQuotaUsed: isCount,
  publishQuotaTotal: isCount,
}

export function isPlatformAccount(value: unknown): value is PlatformAccountRow {
  return (
    isRecord(value) &&
    Object.entries(FIELDS).every(([field, isValid]) => isValid(value[field])) &&
    value.bound === (value.status === 'active')
  )
}

/** An account as the service describes it, without anything that the console needn't see. */
export function accountMetadata(value: unknown): PlatformAccountRow {
  if (!isPlatformAccount(value)) throw authFailure('accountInvalid')
  const names = Object.keys(FIELDS) as (keyof PlatformAccountRow)[]
  const fields = names.map((field) => [field, value[field]])
  return Object.fromEntries(fields) as PlatformAccountRow
}
