import type { PlatformKey } from '#bridge/platforms.ts'
import { RECEIPT_RECOVERY_PLATFORMS } from '#bridge/platform-abilities.ts'
import type { PublishingTaskSnapshot } from '#bridge/publishing-snapshot.ts'
import { oneOf } from '#bridge/shapes.ts'
import {
  explainPublishFailure,
  type FailureExplanation,
} from '../../../contracts/publishing/failure-advice.ts'
import type { PublishTaskStatus } from '../../../contracts/publishing/publishing-task.ts'
import { failureOutcome } from '../../../features/publishing-queue/publish-failure-text.ts'
import type { PublishingQueue } from '../../../features/publishing-queue/publishing-queue.tsx'
import { desktopBridge } from '../../../session/bridge.ts'

type Snapshot = PublishingTaskSnapshot | undefined

/** A single task runs by itself only beside a queue that is known to stand still. */
export function isQueueIdle({ state, error, busy }: PublishingQueue): boolean {
  if (!state || error || busy) return false
  return !state.error && !state.enabled && !state.busy && !state.stopping
}

export function supportsReceiptRecovery(platformKey: PlatformKey | ''): boolean {
  const publishing = desktopBridge()?.publishing
  return (
    oneOf(RECEIPT_RECOVERY_PLATFORMS)(platformKey) &&
    publishing?.recoverReceipt !== undefined &&
    publishing.receiptRecoveryPlatforms?.includes(platformKey)
  )
}

export function isFinished(snapshot: Snapshot): boolean {
  return snapshot?.phase === 'done' || snapshot?.phase === 'receipt'
}

/** The host is filling in the article or sending it. */
export function isExecuting(snapshot: Snapshot): boolean {
  return oneOf(['preparing', 'submit-intent', 'executing'])(snapshot?.phase)
}

export function isFollowingUp(snapshot: Snapshot): boolean {
  const state = snapshot?.receiptFollowup?.state
  return snapshot?.phase !== 'done' && (state === 'checking' || state === 'waiting')
}

/** How the read-only check of a post that may be out stands. */
export function receiptRecoveryState(
  snapshot: Snapshot,
  taskStatus: PublishTaskStatus | undefined,
  recovering: boolean,
) {
  const active = recovering || snapshot?.recoveringReceipt === true || isFollowingUp(snapshot)
  const isEligible =
    snapshot?.phase === 'uncertain' &&
    (taskStatus === 'uncertain' || taskStatus === 'submitting') &&
    supportsReceiptRecovery(snapshot.platformKey)
  return { active, visible: isEligible && (snapshot.canRecoverReceipt === true || active) }
}

export function explainReview(
  snapshot: Snapshot,
  errorCode: string,
): FailureExplanation | undefined {
  const code = errorCode || snapshot?.failure?.code
  if (!code || isFinished(snapshot) || isFollowingUp(snapshot)) return undefined
  return explainPublishFailure({
    // The service refuses such an account before the task is claimed and its platform known.
    platformKey: snapshot?.platformKey || (code === 'SH_REALNAME_REQUIRED' ? 'sohu' : ''),
    code,
    stage: snapshot?.failure?.stage,
    outcome: snapshot && failureOutcome(snapshot.phase),
  })
}
