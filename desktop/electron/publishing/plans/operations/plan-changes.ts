/** What the user may do to plans. Each works on the stored state, and refuses by throwing. */
import { randomUUID } from 'node:crypto'
import type { LiveAccount, PlanningSource, Versioned } from '#bridge/publishing-plans.ts'
import { isRecord } from '#bridge/shapes.ts'
import { publishFail } from '../../publishing-error.ts'
import { currentVersion } from './group-changes.ts'
import { areLive, isAmong, type PlanTask } from '../plan-replies.ts'
import { MAX_PLANS, pause, type PublishingPlanState } from '../plan.ts'
import { failChanged, failRequest, failResultPending, parseFields } from '../plan-values.ts'
import { planLoginFailures } from '../publishing-plan-failures.ts'
import { isClosed, planConfig } from '../publishing-plans-policy.ts'

/** What a change is judged against. */
export interface PlanGround {
  accounts: LiveAccount[]
  source: PlanningSource
}

type Fields = Record<string, unknown>

/** Saving never enables. Without a target it makes a new plan. */
export function savePlan(
  { groups, plans }: PublishingPlanState,
  target: Versioned | undefined,
  fields: Fields,
  { accounts, source, now }: PlanGround & { now: number },
): void {
  const plan = target && currentVersion(plans, target)
  if (plan?.pending) failResultPending()
  if (plan?.enabled) publishFail('PLAN_ACTIVE', '请先暂停计划再编辑')
  const { groupId } = isRecord(fields.config) ? fields.config : parseFields(fields.config, [])
  const group = groups.find(({ id }) => id === groupId) ?? failRequest('请先建立账号分组')
  if (!areLive(group.members, accounts)) {
    publishFail('PLAN_ACCOUNT_CHANGED', '分组账号已失效，请先更新分组')
  }
  if (!source.available || source.sourceReview !== fields.sourceReview) {
    publishFail('PUBLISH_SOURCE_CHANGED', '文章来源已变化，请刷新后重新确认')
  }
  if (!plan && plans.length >= MAX_PLANS) failRequest('最多保存20个本机周期计划')
  const config = planConfig(fields.config, now, group.members)
  if (plans.some((other) => other !== plan && other.config.name === config.name)) {
    publishFail('PLAN_NAME_EXISTS', '同名计划已存在，请刷新核对刚才保存的计划')
  }
  if (plan && config.maxRounds <= plan.rounds) failRequest('最大轮数须大于已安排轮数')

  const saved = {
    version: (plan?.version ?? 0) + 1,
    enabled: false,
    config,
    members: structuredClone(group.members),
    formerMembers: [...(plan?.formerMembers ?? []), ...(plan?.members ?? [])].filter(
      (one) => !isAmong(group.members, one),
    ),
    groupName: group.name,
    groupVersion: group.version,
    sourceUserId: source.sourceUserId,
    sourceReview: source.sourceReview,
    savedAt: new Date(now).toISOString(),
    nextAt: config.firstAt,
    scanOffset: 0,
    lastCheckedAt: '',
    message: '已保存，启用后由本机发布助手按周期选稿',
  }
  if (plan) Object.assign(plan, saved)
  else plans.push({ id: randomUUID(), rounds: 0, history: [], ...saved })
}

/** The due time stays, so that a plan whose time has passed runs at once. */
export function enablePlan(
  { groups, plans }: PublishingPlanState,
  target: Versioned,
  { loginFailureReview }: Fields,
  { accounts, source, tasks, now }: PlanGround & { tasks: PlanTask[]; now: number },
): void {
  const plan = currentVersion(plans, target)
  if (isClosed(plan, now)) publishFail('PLAN_EXPIRED', '计划已到期或达到最大轮数，请编辑后再启用')
  if (!groups.some(({ id }) => id === plan.config.groupId)) {
    failRequest('原分组已删除，请编辑计划重新选择')
  }
  if (!source.available || source.sourceReview !== plan.sourceReview) {
    publishFail('PUBLISH_SOURCE_CHANGED', '文章来源已变化，请编辑计划重新确认')
  }
  if (!areLive(plan.members, accounts)) {
    publishFail('PLAN_ACCOUNT_CHANGED', '计划账号已失效，请编辑计划重新确认')
  }
  const { all, review } = planLoginFailures(plan, tasks)
  if (review && review !== loginFailureReview) failChanged()
  if (review) plan.loginFailureReviewedAt = new Date(now).toISOString()
  plan.loginFailuresAcknowledged = all
  delete plan.loginFailureReview
  plan.enabled = true
  plan.version += 1
  plan.message = '已启用，等待发布助手空闲后选稿'
}

export function pausePlan({ plans }: PublishingPlanState, target: Versioned): void {
  const plan = currentVersion(plans, target)
  pause(plan)
  plan.message = plan.pending ? '已暂停，等待核实原入队请求' : '已暂停；此前创建的任务继续保留'
}

export function deletePlan(state: PublishingPlanState, target: Versioned): void {
  const plan = currentVersion(state.plans, target)
  if (plan.pending) failResultPending()
  if (plan.enabled) publishFail('PLAN_ACTIVE', '请先暂停计划')
  state.plans = state.plans.filter((other) => other !== plan)
}

/** New times are the one edit that a plan allows while the fate of its request is open. */
export function reschedulePendingPlan(
  { plans }: PublishingPlanState,
  target: Versioned,
  fields: Fields,
  { accounts, source, now }: PlanGround & { now: number },
): void {
  const plan = currentVersion(plans, target)
  const { firstAt, endsAt } = parseFields(fields, ['action', 'id', 'version', 'firstAt', 'endsAt'])
  if (plan.enabled) publishFail('PLAN_ACTIVE', '请先暂停计划，再调整时间')
  if (plan.pending?.phase !== 'sending') failChanged()
  if (plan.rounds >= plan.config.maxRounds) {
    publishFail('PLAN_EXPIRED', '计划已达到最大安排轮数，请先核对原请求结果')
  }
  const isSameSource =
    source.available &&
    source.sourceUserId === plan.sourceUserId &&
    source.sourceReview === plan.sourceReview
  if (!isSameSource) {
    publishFail('PUBLISH_SOURCE_CHANGED', '原请求的文章来源已变化，请先核对原入队结果')
  }
  if (!areLive(plan.members, accounts)) {
    publishFail('PLAN_ACCOUNT_CHANGED', '原请求的账号绑定已变化，请先核对原入队结果')
  }
  plan.config = planConfig({ ...plan.config, firstAt, endsAt }, now, plan.members)
  plan.savedAt = new Date(now).toISOString()
  plan.nextAt = plan.config.firstAt
  plan.version += 1
  plan.message = '时间已保存，仍保持暂停；重新启用后先核对并恢复原入队请求'
}
