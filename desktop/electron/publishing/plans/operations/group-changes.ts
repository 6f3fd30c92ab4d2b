/** What the user may do to account groups. Each works on the stored state, and refuses by throwing. */
import { randomUUID } from 'node:crypto'
import type { LiveAccount, Versioned } from '#bridge/publishing-plans.ts'
import { publishFail } from '../../publishing-error.ts'
import { isAmong } from '../plan-replies.ts'
import { MAX_GROUPS, type PublishingPlanState } from '../plan.ts'
import { failChanged, failRequest } from '../plan-values.ts'

export interface GroupForm {
  /** Missing for a new group. */
  target: Versioned | undefined
  name: string
  accountIds: string[]
}

export function saveGroup(
  { groups }: PublishingPlanState,
  { target, name, accountIds }: GroupForm,
  accounts: LiveAccount[],
): void {
  const members = accountIds.map(
    (id) =>
      accounts.find((account) => account.id === id) ??
      publishFail('PLAN_ACCOUNT_CHANGED', '请选择本机已授权的有效账号'),
  )
  if (members.some((member, index) => isAmong(members.slice(0, index), member))) {
    failRequest('同一平台账号不能在分组中重复选择')
  }
  const group = target && currentVersion(groups, target)
  if (groups.some((other) => other !== group && other.name === name)) failRequest('分组名称已存在')
  if (group) {
    Object.assign(group, { name, members, version: group.version + 1 })
  } else {
    if (groups.length >= MAX_GROUPS) failRequest('最多保存50个本机分组')
    groups.push({ id: randomUUID(), version: 1, name, members })
  }
}

/** Paused plans that were made from it stay, with their own copies of its members. */
export function deleteGroup(state: PublishingPlanState, target: Versioned): void {
  const group = currentVersion(state.groups, target)
  const isInUse = state.plans.some(
    ({ config, enabled, pending }) => config.groupId === group.id && (enabled || pending),
  )
  if (isInUse) publishFail('GROUP_IN_USE', '请先暂停使用该分组的计划并核实入队结果')
  state.groups = state.groups.filter((other) => other !== group)
}

/** The group or plan that the user saw, unless it has changed or gone since. */
export function currentVersion<T extends Versioned>(stored: T[], target: Versioned): T {
  return (
    stored.find(({ id, version }) => id === target.id && version === target.version) ??
    failChanged()
  )
}
