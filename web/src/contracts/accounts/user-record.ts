import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { parseUserQuota } from '../../domain/user-quota.ts'
import {
  ensure,
  isBoolean,
  isNumber,
  keep,
  matches,
  pick,
  recordOf,
  text,
  type Shape,
} from '../readers.ts'

export const ROLES = ['user', 'client', 'agent', 'partner', 'platform'] as const
export type Role = (typeof ROLES)[number]

const IDENTITY = { id: text(1), username: text(1), role: oneOf(ROLES) }

const DETAILS = {
  displayName: text(),
  phone: text(),
  /** Missing when the account never expires. */
  expiresAt: text(),
  status: text(),
  /** The agent and the partner who manage the account. */
  agentId: text(),
  partnerId: text(),
  createdAt: text(),
  /** The name that the account signs in with, when it isn't `username`. */
  loginUsername: text(),
  /** The web account that a client account belongs to. */
  loginWebAccountId: text(),
  remainingDays: isNumber,
  creditBalance: isNumber,
  mediaBalance: isNumber,
  maxUsers: isNumber,
  userCount: isNumber,
  /** May place articles with official media. */
  officialMediaEnabled: isBoolean,
  /** Uses a model configuration of its own. */
  independentModel: isBoolean,
  /** A person confirms before anything is published. */
  manualPublishConfirm: isBoolean,
  allowWebsite: isBoolean,
  /** An agent who may manage partner accounts. */
  allowPartner: isBoolean,
}

/** An account as the service describes it: the signed-in one, or one that it manages. */
export interface UserRecord extends Shape<typeof IDENTITY>, Partial<Shape<typeof DETAILS>> {
  /** How many accounts a client may bind on each platform. Other roles have none. */
  platformAccountLimit?: number
}

/** Members that are unknown or of a wrong type are dropped; without an identity there is no user. */
export function parseUserRecord(value: unknown): UserRecord | undefined {
  if (!isRecord(value)) return undefined
  const identity = keep(value, IDENTITY)
  if (!recordOf(IDENTITY)(identity)) return undefined
  const user: UserRecord = { ...identity, ...keep(value, DETAILS) }
  if (typeof value.maxUsers === 'string') user.maxUsers = parseUserQuota(value.maxUsers)
  if (user.role === 'client') {
    user.platformAccountLimit = normalizePlatformAccountLimit(value.platformAccountLimit)
  }
  return user
}

export function requireUserRecord(value: unknown): UserRecord {
  const user = parseUserRecord(value)
  ensure(user !== undefined, '账号响应无效')
  return user
}

const PLATFORM_ACCOUNT_LIMIT_MAX = 100

export function normalizePlatformAccountLimit(value: unknown): number {
  return isWhole(value, 1, PLATFORM_ACCOUNT_LIMIT_MAX) ? value : 1
}

const LOGIN_INVALID = '登录响应格式无效'
const REGISTRATION = { id: text(1), secret: matches(/^[\w-]{43}$/u) }

export interface LoginReply {
  token: string
  user: UserRecord
  /** This computer's registration. The console never keeps it. */
  deviceRegistration?: Shape<typeof REGISTRATION>
}

export function parseLoginReply(value: unknown): LoginReply {
  ensure(isRecord(value), LOGIN_INVALID)
  const { token } = pick(value, { token: text(1) }, LOGIN_INVALID)
  const user = parseUserRecord(value.user)
  ensure(user !== undefined, LOGIN_INVALID)
  if (value.deviceRegistration === undefined) return { token, user }
  const registration = pick(value.deviceRegistration, REGISTRATION, '设备登记响应格式无效')
  return { token, user, deviceRegistration: registration }
}

export function userDisplayName(user: UserRecord): string {
  return user.displayName || user.loginUsername || user.username
}

/** The page on which a role starts. */
export function landingRoute(role: Role): string {
  if (role === 'client') return '/platform-accounts'
  return role === 'agent' || role === 'partner' ? '/user-management' : '/'
}
