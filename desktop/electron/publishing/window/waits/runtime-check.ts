import { sleep } from '../../../core/timers.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import {
  needsPerson,
  type ExternalState,
  type RuntimeStateInput,
} from '../../observer/observer-contract.ts'
import { publishError } from '../../publishing-error.ts'
import { validatePublishingRuntime } from '../../scripts/runtime-policy.ts'
import type { PageState } from '../reads/page-state.ts'

/** Lists show minutes only, and the platform's clock isn't this computer's. */
const ROW_BEFORE_DISPATCH_MS = 120_000
const ROW_AHEAD_OF_NOW_MS = 60_000

const MESSAGES = {
  VERIFICATION_REQUIRED: '平台要求安全验证，请在保留的窗口手动完成；先核对是否已提交，避免重复发布',
  PLATFORM_REVIEW_REJECTED: '平台审核未通过，请查看保留窗口中的具体原因；不会自动重复投稿',
  RESULT_LINK_PENDING:
    '平台发表记录已显示本篇已发表，公开文章链接尚未自动核对。请在平台打开该文章并确认结果，不要重复发表',
  REVIEW_PENDING:
    '平台已接收本次投稿，正在审核中。请等待审核结果，不要重复发布；这尚不代表公开发布成功',
} as const

export interface RuntimeCheckContext extends Pick<
  RuntimeContext,
  'title' | 'isAuthorized' | 'beforeCommand' | 'onVerification'
> {
  onExternalState?: (state: ExternalState, observation: PageState) => unknown
  onPendingReview?: (observation: PageState) => unknown
  onPublishedResult?: (observation: PageState) => unknown
}

export interface PublishingRuntimeOptions {
  /** A pack's, if it has one. */
  policy: unknown
  observe: (input: RuntimeStateInput) => Promise<PageState>
  /** Without a task nothing is checked. */
  context: RuntimeCheckContext | undefined
  signal: AbortSignal
  errorPrefix: string
  followPendingReview?: boolean
  now?: () => number
  pause?: (durationMs: number, signal: AbortSignal) => Promise<void>
}

export interface PublishingRuntime {
  /** Ends when the next step may run in the page. */
  check(step?: { nonce?: string; isLook?: boolean }): Promise<void>
  /** The publication was sent off; from now on the platform's lists may tell of it. */
  submitted(): void
}

/**
 * Looks at the page before each step and decides what it means when that isn't the editor: wait for a
 * person, stop, or note that the platform has taken the article. It never acts in the page.
 *
 * A context with `beforeCommand` belongs to an execution, whose own deadline ends all waiting.
 */
export function createPublishingRuntime(options: PublishingRuntimeOptions): PublishingRuntime {
  const { observe, context, signal, errorPrefix, now = Date.now, pause = sleep } = options
  const policy = validatePublishingRuntime(options.policy)
  if (!context) return { check: async () => {}, submitted: () => {} }
  const mayWait = context.beforeCommand !== undefined
  const isAuthorized = () => context.isAuthorized?.() === true
  let dispatchedAt: number | undefined
  let resultSeenAt: number | undefined
  let paused = false

  const failure = (code: keyof typeof MESSAGES, reason?: string): Error =>
    publishError(`${errorPrefix}_${code}`, MESSAGES[code], reason ? { reason } : undefined)

  const setPaused = (waiting: boolean): void => {
    if (paused === waiting) return
    paused = waiting
    context.onVerification?.(waiting)
  }

  const submitted = (): void => {
    if (isAuthorized()) dispatchedAt ??= now()
  }

  const awaitPerson = async (
    look: () => Promise<PageState>,
    isLook: boolean,
  ): Promise<PageState> => {
    let seen = await look()
    if (!needsPerson(seen.state)) return seen
    const givesUpAt = now() + policy.verificationWaitMs
    try {
      while (needsPerson(seen.state)) {
        setPaused(true)
        await context.onExternalState?.(seen.state, seen)
        if (policy.verification === 'handoff' || (!mayWait && now() >= givesUpAt)) {
          throw failure('VERIFICATION_REQUIRED')
        }
        await pause(policy.pollMs, signal)
        seen = await look()
      }
    } finally {
      setPaused(false)
    }
    // The input slot went to other tasks meanwhile.
    await context.beforeCommand?.({ isLook })
    return seen
  }

  /** An older article of the same title must never pass for this one. */
  const isOfThisSubmission = ({ evidence, titleMatched, submittedAt }: PageState): boolean => {
    if (dispatchedAt === undefined || !isAuthorized()) return false
    if (evidence === 'submission-result') return true
    return (
      evidence === 'matching-management-row' &&
      titleMatched === true &&
      submittedAt !== undefined &&
      submittedAt >= dispatchedAt - ROW_BEFORE_DISPATCH_MS &&
      submittedAt <= now() + ROW_AHEAD_OF_NOW_MS
    )
  }

  const followResult = async (seen: PageState): Promise<void> => {
    if (seen.state === 'review-rejected') throw failure('PLATFORM_REVIEW_REJECTED')
    if (seen.state === 'published-record') {
      resultSeenAt ??= now()
      await context.onPublishedResult?.(seen)
      if (mayWait || now() - resultSeenAt < policy.resultWaitMs) return
      throw failure('RESULT_LINK_PENDING', 'matching-title-published')
    }
    if (seen.state === 'pending-review') {
      await context.onPendingReview?.(seen)
      if (mayWait || options.followPendingReview) return
      const accepted = seen.evidence === 'submission-result'
      throw failure(
        'REVIEW_PENDING',
        accepted ? 'submission-accepted-reviewing' : 'matching-title-reviewing',
      )
    }
  }

  return {
    async check({ isLook = false, ...input } = {}) {
      signal.throwIfAborted()
      const look = () =>
        observe({ title: context.title, now: now(), since: dispatchedAt, ...input })
      const seen = await awaitPerson(look, isLook)
      signal.throwIfAborted()
      if (seen.intent) submitted()
      if (isOfThisSubmission(seen)) await followResult(seen)
    },
    submitted,
  }
}
