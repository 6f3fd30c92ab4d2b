import { isPublishId, isSha256 } from '#bridge/identifiers.ts'
import type { LiveAccount } from '#bridge/publishing-plans.ts'
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { publishFail } from '../publishing-error.ts'
import {
  MAX_ARTICLES_PER_ROUND,
  MAX_GROUPS,
  MAX_MEMBERS,
  MAX_PLANS,
  PLAN_HISTORY_WINDOW,
  type PublishingPlanState,
} from './plan.ts'
import { isCanonicalInstant, isDistinct, isIdList, isRowList } from './plan-values.ts'
import { planConfig } from './publishing-plans-policy.ts'

const MAX_ACKNOWLEDGED = 2000

type Fields = Record<string, unknown>

/** What no rule speaks of is kept as it was written. */
export function assertPlanState(value: unknown): asserts value is PublishingPlanState {
  const { schema, groups, plans } = membersOf(value)
  const hasGroups = isRowList(groups, MAX_GROUPS) && groups.every(isGroup)
  const hasPlans = isRowList(plans, MAX_PLANS) && plans.every(isPlan)
  if (schema === 1 && hasGroups && hasPlans) return
  publishFail('PLAN_STORE_UNREADABLE', '本机分组与计划无法核对，已保留原文件；未自动创建任务')
}

function isGroup({ id, version, name, members }: Fields): boolean {
  return isPublishId(id) && isWhole(version, 0) && typeof name === 'string' && isMemberList(members)
}

function isMemberList(value: unknown): value is LiveAccount[] {
  return isRowList(value, MAX_MEMBERS) && value.length > 0 && value.every(isMember)
}

function isMember({ id, accountId, platformKey, accountName }: Fields): boolean {
  const isNamed = typeof platformKey === 'string' && typeof accountName === 'string'
  return isNamed && isPublishId(id) && isPublishId(accountId)
}

function isPlan(plan: Fields): boolean {
  const { members, formerMembers = [], history, savedAt, pending } = plan
  return (
    isPublishId(plan.id) &&
    [plan.version, plan.rounds, plan.scanOffset].every((count) => isWhole(count, 0)) &&
    isMemberList(members) &&
    Array.isArray(formerMembers) &&
    formerMembers.every((one) => isRecord(one) && isMember(one)) &&
    typeof plan.enabled === 'boolean' &&
    isSha256(plan.sourceReview) &&
    isPublishId(plan.sourceUserId) &&
    Array.isArray(history) &&
    history.length <= PLAN_HISTORY_WINDOW &&
    hasSoundReview(plan) &&
    isCanonicalInstant(savedAt) &&
    isCanonicalInstant(plan.nextAt) &&
    isConfig(plan.config, savedAt, members) &&
    (pending === undefined || isPendingOf(plan, members, pending))
  )
}

function hasSoundReview(plan: Fields): boolean {
  const { loginFailureReview, loginFailureReviewedAt, loginFailuresAcknowledged: keys = [] } = plan
  return (
    (loginFailureReview === undefined || isSha256(loginFailureReview)) &&
    (loginFailureReviewedAt === undefined || isCanonicalInstant(loginFailureReviewedAt)) &&
    Array.isArray(keys) &&
    keys.length <= MAX_ACKNOWLEDGED &&
    keys.every(isSha256) &&
    isDistinct(keys)
  )
}

function isConfig(config: unknown, savedAt: string, members: LiveAccount[]): boolean {
  try {
    planConfig(config, Date.parse(savedAt), members)
    return true
  } catch {
    return false
  }
}

function isPendingOf(plan: Fields, members: LiveAccount[], pending: unknown): boolean {
  if (!isRecord(pending) || !isRecord(pending.body)) return false
  const { body } = pending
  const memberIds = members.map(({ id }) => id)
  return (
    isPublishId(pending.requestId) &&
    oneOf(['prepared', 'sending'])(pending.phase) &&
    JSON.stringify(pending.members) === JSON.stringify(members) &&
    pending.sourceUserId === plan.sourceUserId &&
    oneOf([undefined, 'require-images', 'text-only'])(body.imagePolicy) &&
    body.sourceReview === plan.sourceReview &&
    isSha256(body.materialReview) &&
    isIdList(body.contentIds, MAX_ARTICLES_PER_ROUND) &&
    JSON.stringify(body.platformAccounts) === JSON.stringify(memberIds)
  )
}
