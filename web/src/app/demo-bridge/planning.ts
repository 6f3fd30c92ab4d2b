import { channelError } from '#bridge/channel.ts'
import type {
  AccountGroup,
  LiveAccount,
  PlanConfig,
  PlanOperation,
  PlanView,
  PublishingPlansSnapshot,
  Versioned,
} from '#bridge/publishing-plans.ts'
import { ConsoleApi } from '../../api/index.ts'
import { beijingDay } from '../../domain/time/beijing-time.ts'
import { newRequestId } from '../../domain/request-id.ts'
import type { DemoRequest } from './channel.ts'

const SOURCE = {
  version: 1,
  userId: 'demo',
  loginDeviceId: 'demo',
  available: true,
  sourceUserId: 'demo',
  sourceReview: '0'.repeat(64),
} as const
const PAUSED = { enabled: false, state: 'paused', message: '计划已暂停' } as const
const ENABLED = { enabled: true, state: 'enabled', message: '等待下一次选稿' } as const

const morning = (days: number) => `${beijingDay(days)}T01:30:00.000Z`

/** One plan in each state. */
const PLANS: [name: string, state: Partial<PlanView>][] = [
  [
    '每日品牌动态选稿',
    {
      ...ENABLED,
      rounds: 6,
      history: [
        {
          at: morning(-1),
          requestId: 'demo-round',
          taskIds: [],
          created: 3,
          skipped: 0,
          published: 2,
          failed: 1,
        },
      ],
    },
  ],
  [
    '选购指南周更',
    { rounds: 3, state: 'unconfirmed', hasPending: true, message: '上一轮入队结果尚未确认' },
  ],
  [
    '安装问答',
    { rounds: 9, loginFailureReview: '1'.repeat(64), message: '账号登录失效，计划已暂停' },
  ],
  ['春季换芯提醒', { rounds: 30, state: 'completed', message: '已完成全部轮次' }],
  ['年末活动', { rounds: 12, state: 'expired', message: '已到截止时间' }],
]

/** Groups and plans that last as long as the page. None of them ever picks an article. */
export function demoPlanning() {
  let groups: AccountGroup[] | undefined
  let plans: PlanView[] = []

  return async ({ options }: DemoRequest): Promise<PublishingPlansSnapshot> => {
    const accounts = (await ConsoleApi.platformAccounts()).filter(({ bound }) => bound)
    if (!groups) {
      const group = {
        id: 'demo-group',
        version: 1,
        name: '主品牌矩阵号',
        members: accounts.slice(0, 3),
      }
      groups = [group]
      plans = PLANS.map(([name, state]) => ({ ...newPlan(exampleConfig(name), group), ...state }))
    }
    const operation = options as PlanOperation
    groups = changeGroups(groups, operation, accounts)
    plans = changePlans(plans, operation, groups)
    return {
      version: 1,
      canReschedulePending: true,
      canReviewLoginFailures: true,
      groups,
      plans,
      accounts,
      source: SOURCE,
    }
  }
}

function changeGroups(
  groups: AccountGroup[],
  operation: PlanOperation,
  accounts: LiveAccount[],
): AccountGroup[] {
  if (operation.action === 'deleteGroup') return groups.filter(({ id }) => id !== operation.id)
  if (operation.action !== 'saveGroup') return groups
  const { name, accountIds } = operation
  if (groups.some((group) => group.name === name && group.id !== operation.id))
    throw refusal('分组名称已存在')
  const group = { name, members: accounts.filter(({ id }) => accountIds.includes(id)) }
  return operation.id
    ? update(groups, operation, group)
    : [...groups, { ...group, id: newRequestId(), version: 1 }]
}

function changePlans(
  plans: PlanView[],
  operation: PlanOperation,
  groups: AccountGroup[],
): PlanView[] {
  if (operation.action === 'deletePlan') return plans.filter(({ id }) => id !== operation.id)
  if (operation.action === 'pausePlan') return update(plans, operation, PAUSED)
  if (operation.action === 'enablePlan')
    return update(plans, operation, {
      ...ENABLED,
      hasPending: false,
      loginFailureReview: undefined,
    })
  if (operation.action === 'reschedulePendingPlan')
    return update(plans, operation, { nextAt: operation.firstAt })
  if (operation.action !== 'savePlan') return plans
  const plan = newPlan(
    operation.config,
    groups.find(({ id }) => id === operation.config.groupId)!,
  )
  return operation.id ? update(plans, operation, { ...plan, id: operation.id }) : [...plans, plan]
}

function update<Entry extends Versioned>(
  list: Entry[],
  { id, version }: Partial<Versioned>,
  change: Partial<NoInfer<Entry>>,
): Entry[] {
  if (!list.some((entry) => entry.id === id && entry.version === version))
    throw refusal('设置已变化，请刷新后再操作')
  return list.map((entry) =>
    entry.id === id ? { ...entry, ...change, version: entry.version + 1 } : entry,
  )
}

function newPlan(config: PlanConfig, group: AccountGroup): PlanView {
  return {
    ...PAUSED,
    id: newRequestId(),
    version: 1,
    hasPending: false,
    config,
    members: group.members,
    groupName: group.name,
    groupVersion: group.version,
    sourceUserId: SOURCE.sourceUserId,
    sourceReview: SOURCE.sourceReview,
    savedAt: new Date().toISOString(),
    nextAt: config.firstAt,
    rounds: 0,
    scanOffset: 0,
    history: [],
    lastCheckedAt: '',
  }
}

function exampleConfig(name: string): PlanConfig {
  return {
    name,
    groupId: 'demo-group',
    firstAt: morning(1),
    endsAt: morning(40),
    everyDays: 2,
    articlesPerRound: 1,
    maxRounds: 30,
    titleContains: '',
    declareAI: false,
    sohuDeclaration: '',
  }
}

const refusal = (message: string) => channelError({ code: 'INVALID_REQUEST', message })
