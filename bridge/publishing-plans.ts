/** Account groups and periodic plans, which live on this computer. Times are `toISOString` texts. */
import type { PlatformKey } from './platforms.ts'

/** What the console sends as the `options` of the action `planning`. */
export type PlanOperation =
  | { action: 'list' }
  | ({ action: 'saveGroup'; name: string; accountIds: string[] } & Partial<Versioned>)
  /** `sourceReview` is that of the source which the user was shown. */
  | ({ action: 'savePlan'; config: PlanConfig; sourceReview: string } & Partial<Versioned>)
  /** With `loginFailureReview` the user confirms having looked into the plan's failures. */
  | ({ action: 'enablePlan'; loginFailureReview?: string } & Versioned)
  | ({ action: 'deleteGroup' | 'pausePlan' | 'deletePlan' } & Versioned)
  | ({ action: 'reschedulePendingPlan'; firstAt: string; endsAt: string } & Versioned)

/** The answer to every operation. */
export interface PublishingPlansSnapshot {
  version: 1
  canReschedulePending: true
  canReviewLoginFailures: true
  groups: AccountGroup[]
  plans: PlanView[]
  /** Those that are active at the service and signed in on this computer. */
  accounts: LiveAccount[]
  source: PlanningSource
}

/** Every change raises the version, and a request that names an older one is refused. */
export interface Versioned {
  id: string
  version: number
}

export interface LiveAccount {
  /** The service's id of the binding. */
  id: string
  platformKey: PlatformKey
  accountId: string
  accountName: string
}

export interface AccountGroup extends Versioned {
  name: string
  members: LiveAccount[]
}

/** Whose articles feed the plans. Members that the service adds are passed on. */
export type PlanningSource = { version: 1; userId: string; loginDeviceId: string } & (
  | { available: false }
  | { available: true; sourceUserId: string; sourceReview: string }
)

export const SOHU_DECLARATIONS = [
  'none',
  'fiction',
  'ai',
  'marketing',
  'reprint',
  'opinion',
] as const

export interface PlanConfig {
  name: string
  groupId: string
  firstAt: string
  endsAt: string
  everyDays: number
  articlesPerRound: number
  maxRounds: number
  /** Empty for every article. */
  titleContains: string
  declareAI: boolean
  sohuDeclaration: (typeof SOHU_DECLARATIONS)[number] | ''
}

export interface PlanView extends Versioned {
  state: 'unconfirmed' | 'expired' | 'completed' | 'enabled' | 'paused'
  enabled: boolean
  /** It is not known yet whether the service has taken the latest round. */
  hasPending: boolean
  config: PlanConfig
  /** These five are as they were when the plan was saved. */
  members: LiveAccount[]
  groupName: string
  groupVersion: number
  sourceUserId: string
  sourceReview: string
  savedAt: string
  nextAt: string
  rounds: number
  /** Where among the eligible articles the next search begins. */
  scanOffset: number
  /** The newest first. */
  history: PlanRound[]
  /** Empty until the plan has been looked at. */
  lastCheckedAt: string
  message: string
  /** Names the failures that the user has to confirm before the plan goes on. */
  loginFailureReview?: string
  loginFailureReviewedAt?: string
}

/** A round that the service has taken. */
export interface PlanRound {
  at: string
  requestId: string
  taskIds: string[]
  created: number
  skipped: number
  /** How its tasks stood when the plan last ran. */
  published?: number
  failed?: number
  uncertain?: number
}
