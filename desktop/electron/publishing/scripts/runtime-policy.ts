import { hasOnlyKeys, isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { publishFail } from '../publishing-error.ts'

/**
 * All that a pack may say about pages that aren't the editor: how long to wait, and whether to wait for
 * a person at all. Submitting, stopping, navigating and receipts stay with the host.
 */
export interface PublishingRuntimePolicy {
  readonly schema: 1
  readonly verificationWaitMs: number
  readonly resultWaitMs: number
  readonly pollMs: number
  readonly verification: 'wait-for-user' | 'handoff'
  readonly pendingReview: 'record-and-stop'
}

export const BUILTIN_PUBLISHING_RUNTIME: PublishingRuntimePolicy = Object.freeze({
  schema: 1,
  verificationWaitMs: 300_000,
  resultWaitMs: 30_000,
  pollMs: 1000,
  verification: 'wait-for-user',
  pendingReview: 'record-and-stop',
})

const isVerification = oneOf(['wait-for-user', 'handoff'])

/** An unchangeable copy of the policy; the built-in one where there is none. */
export function validatePublishingRuntime(value: unknown): PublishingRuntimePolicy {
  if (value === undefined) return BUILTIN_PUBLISHING_RUNTIME
  if (isRecord(value) && hasOnlyKeys(value, Object.keys(BUILTIN_PUBLISHING_RUNTIME))) {
    const { schema, verificationWaitMs, resultWaitMs, pollMs, verification, pendingReview } = value
    if (
      schema === 1 &&
      isWhole(verificationWaitMs, 1000, 600_000) &&
      isWhole(resultWaitMs, 1000, 120_000) &&
      isWhole(pollMs, 250, 2000) &&
      isVerification(verification) &&
      pendingReview === 'record-and-stop'
    ) {
      const waits = { verificationWaitMs, resultWaitMs, pollMs }
      return Object.freeze({ schema, ...waits, verification, pendingReview })
    }
  }
  return publishFail('PUBLISHING_RUNTIME_INVALID', '发布异常处理规则无效')
}
