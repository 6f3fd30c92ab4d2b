/*
 * Reads platform accounts from replies, and the warnings about accounts that may not publish. An
 * account is checked in two groups of members with a message each, after which the list is
 * searched for duplicates. What the platform thinks of an account is read leniently, with
 * defaults, so an odd value there does not cost the user the list.
 */
import { isAccountId } from '#bridge/identifiers.ts'
import { isPlatformKey } from '#bridge/platforms.ts'
import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { ensure, isBoolean, pick, recordOf, text, textOr, whole, type Shape } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

const IDENTITY = {
  /** The platform's own identifier of the account. */
  accountId: isAccountId,
  // Control characters are looked for before trimming, so a name with a line break at its end is
  // refused. The length counts after trimming, so a name of spaces is too short.
  accountName: (value: unknown): value is string =>
    typeof value === 'string' && !CONTROL_OR_DELETE.test(value) && isText(value.trim(), 1, 100),
  authType: oneOf(['cookie']),
}

const BINDING = {
  /** The service's identifier of this record. */
  id: isAccountId,
  platformKey: isPlatformKey,
  bound: isBoolean,
  status: oneOf(['active', 'expired', 'unbound']),
  boundAt: text(),
  updatedAt: text(),
  lastPublished: text(),
  publishQuotaUsed: whole(0),
  publishQuotaTotal: whole(0),
}

/**
 * Any other state, "pending" for example, is read as "unknown".
 */
const isQualificationState = oneOf(['blocked', 'clear', 'unknown'])

/** An account on a platform, as the service lists it. */
export interface PlatformAccountRecord extends Shape<typeof IDENTITY>, Shape<typeof BINDING> {
  /** Whether the platform lets the account publish. */
  qualificationState: 'blocked' | 'clear' | 'unknown'
  /**
   * Empty when the reply gives no text for it.
   */
  qualificationCode: string
  qualificationAt: string
}

export function parsePlatformAccounts(reply: unknown): PlatformAccountRecord[] {
  ensure(Array.isArray(reply), '平台账号列表格式无效')
  const accounts = reply.map(parsePlatformAccount)
  // Each identifier must be unique by itself over the whole list, so the same accountId on two
  // platforms is refused as well.
  for (const key of ['id', 'accountId'] as const) {
    const keys = new Set(accounts.map((account) => account[key]))
    ensure(keys.size === accounts.length, '平台账号列表包含重复账号')
  }
  return accounts
}

function parsePlatformAccount(value: unknown): PlatformAccountRecord {
  ensure(isRecord(value), '平台账号格式无效')
  const identity = pick(value, IDENTITY, '请填写有效的平台账号标识和名称')
  const binding = pick(value, BINDING, '平台账号响应格式无效')
  // The two members state the same thing twice and must agree: bound goes with "active", unbound
  // with "expired" or "unbound".
  ensure(binding.bound === (binding.status === 'active'), '平台账号响应格式无效')
  const { qualificationState: state } = value
  // The trimmed name has to follow the spread of the identity, which still holds the name as it
  // came.
  return {
    ...identity,
    accountName: identity.accountName.trim(),
    ...binding,
    qualificationState: isQualificationState(state) ? state : 'unknown',
    qualificationCode: textOr(value.qualificationCode, ''),
    qualificationAt: textOr(value.qualificationAt, ''),
  }
}

const WARNING = {
  platformAccountId: text(1),
  qualificationState: oneOf(['blocked']),
  qualificationCode: text(),
  qualificationAt: text(),
}

/** An account that its platform keeps from publishing. */
export type QualificationWarning = Shape<typeof WARNING>

/** Replies carry the warnings beside what was asked for, so whatever is malformed is skipped. */
export function blockedQualificationWarnings(value: unknown): QualificationWarning[] {
  // A reply without warnings has undefined here, which counts as none.
  if (!Array.isArray(value)) return []
  // The test lets records with further members pass, so the four known ones are copied out and the
  // rest stays behind.
  return value.filter(recordOf(WARNING)).map((warning) => ({
    platformAccountId: warning.platformAccountId,
    qualificationState: warning.qualificationState,
    qualificationCode: warning.qualificationCode,
    qualificationAt: warning.qualificationAt,
  }))
}
