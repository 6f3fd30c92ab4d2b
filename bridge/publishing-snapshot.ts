import type { PlatformKey } from './platforms.ts'
import { oneOf } from './shapes.ts'

/** Where one attempt at a task stands on this computer. */
export const PUBLISHING_PHASES = [
  'claiming',
  'review',
  'preparing',
  'submit-intent',
  'executing',
  'receipt',
  'done',
  'stopped',
  'uncertain',
] as const
export type PublishingPhase = (typeof PUBLISHING_PHASES)[number]

/**
 * In these phases the platform may hold the post without anybody knowing, so the attempt never runs
 * again. A `receipt` proves where the post is, and is only still to be told to the service.
 */
export const isPastSubmitBoundary = oneOf(['submit-intent', 'executing', 'uncertain'])

/** What an adapter is doing, or waiting for, in a platform's window. */
export const PUBLISHING_STAGES = [
  'opening',
  'login',
  'account-action',
  'writing',
  'images',
  'cover',
  'saving',
  'platform-fields',
  'ai-declaration',
  'platform-review',
  'platform-declaration',
  'admin-scan',
  'verification',
  'pending-review',
  'content-changed',
  'result-link',
  'verifying',
] as const
export type PublishingStage = (typeof PUBLISHING_STAGES)[number]

/** How a task stands on this computer. It never holds a lease, a cookie or a receipt. */
export interface PublishingTaskSnapshot {
  taskId: string
  phase: PublishingPhase
  imagePolicy?: string
  platformObservation?: PlatformObservation
  /** The service is still owed the report that this attempt has failed. */
  pendingCloudResult?: true
  cloudResultConflict?: DeliveryConflict
  sohuDeclaration?: string
  douyinMediaKind?: 'video'
  douyinMusic?: { mode: string; keyword?: string }
  resultCheck?: ResultCheck
  waitingExternal?: true
  waitingSince?: string
  /** The user publishes by hand in a window that the host watches. */
  observingManualReceipt?: true
  message: string
  receiptFollowup?: ReceiptFollowup
  stage?: PublishingStage
  /** Whether a platform window can be brought to the front. */
  canFocus: boolean
  /** These two only on the platforms whose receipts can be recovered. */
  recoveringReceipt?: boolean
  canRecoverReceipt?: boolean
  failure?: PublishingFailure
  /** These three are empty until the task is claimed. */
  title: string
  accountName: string
  platformKey: PlatformKey | ''
  canApprove: boolean
  /** These three only during the review. */
  article?: { title: string; content: string; sourceTitle?: string }
  materialSummary?: MaterialSummary
  declareAI?: boolean
}

export interface PublishingFailure {
  code: string
  stage: PublishingStage
}

/** The refusals with which the service turns down a result for good. */
export const DELIVERY_CONFLICTS = [
  'PUBLISH_STATE_CONFLICT',
  'PUBLISH_LEASE_ENDED',
  'PUBLISH_RECEIPT_CONFLICT',
  'PUBLISH_RESULT_UNCERTAIN',
] as const
export type DeliveryConflict = (typeof DELIVERY_CONFLICTS)[number]

export const FOLLOWUP_STATES = ['checking', 'waiting', 'paused', 'expired', 'done'] as const

/** The schedule of read-only looks at a post whose outcome is not proved. */
export interface ReceiptFollowup {
  attempt: number
  state: (typeof FOLLOWUP_STATES)[number]
  startedAt: string
  expiresAt: string
  nextCheckAt: string
}

/** The latest of those looks. */
export interface ResultCheck {
  commandId?: string
  trigger?: 'automatic' | 'websocket'
  state: 'checking' | 'verified' | 'unconfirmed'
  startedAt?: string
  finishedAt?: string
  code?: string
  waitingReason?: string
}

export const OBSERVED_STATES = [
  'draft',
  'pending-review',
  'published-record',
  'review-rejected',
  'login',
  'verification',
  'admin-scan',
  'account-action',
] as const

/** What such a look last saw on the platform. */
export interface PlatformObservation {
  state: (typeof OBSERVED_STATES)[number]
  attempt: number
  taskUpdatedAt: string
  platformAccountId: string
  observedAt: string
}

/** When and where an article's pictures were taken, and where it is published from. */
export interface MaterialSummary {
  capturedOn: string
  location: { name: string; address: string }
  publicationLocation?: { source: string; name: string; address: string }
  publicationDate?: string
}
