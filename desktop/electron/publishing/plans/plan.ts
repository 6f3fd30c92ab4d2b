/** What a plan is, as this computer keeps it. The console sees a part of it. */
import type { AccountGroup, LiveAccount, PlanView } from '#bridge/publishing-plans.ts'
import type { PublishingQueueOptions } from '#bridge/publishing-requests.ts'

export const MAX_GROUPS = 50
export const MAX_PLANS = 20
/** Of one group, and so of one plan. */
export const MAX_MEMBERS = 50
export const MAX_ARTICLES_PER_ROUND = 10
/** How many rounds a plan remembers. */
export const PLAN_HISTORY_WINDOW = 100

/** All groups and plans of one owner at one service. It holds no token and no credential. */
export interface PublishingPlanState {
  schema: 1
  groups: AccountGroup[]
  plans: Plan[]
}

export interface Plan extends Omit<PlanView, 'state' | 'hasPending'> {
  pending?: PendingRequest
  /** Whom it has served before. Its history forgets them after some rounds. */
  formerMembers?: LiveAccount[]
  /** The keys of the failures that the user has confirmed. They pause the plan no more. */
  loginFailuresAcknowledged?: string[]
}

/** A round from the moment at which its articles are fixed until the service's answer is known. */
export interface PendingRequest {
  requestId: string
  /** "prepared" has never left this computer. "sending" may have, and is never simply dropped. */
  phase: 'prepared' | 'sending'
  /** Every resend repeats it unchanged. */
  body: EnqueueBody
  members: LiveAccount[]
  sourceUserId: string
}

export type QueueImagePolicy = PublishingQueueOptions['imagePolicy']

/** What a round asks the service to check before it makes tasks of it. */
export interface DraftBody {
  imagePolicy?: QueueImagePolicy
  contentIds: string[]
  platformAccounts: string[]
  declareAI: boolean
  sourceReview: string
  accountReview: string
  sohuDeclarations?: { articleId: string; declaration: string }[]
  platformTitles?: PlatformTitle[]
}

/** The two reviews name what the service has checked. It refuses the request if that has changed. */
export interface EnqueueBody extends DraftBody {
  publicationReview?: string
  materialReview: string
}

interface PlatformTitle {
  articleId: string
  platformKey: 'xiaohongshu'
  title: string
  sourceContentHash: string
}

/** Stops a plan. A request that may have left stays, to be looked up. */
export function pause(plan: Plan): void {
  plan.enabled = false
  plan.version += 1
  if (plan.pending?.phase === 'prepared') delete plan.pending
}
