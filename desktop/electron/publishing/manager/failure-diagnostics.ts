import { pendingKind, platformOfCode } from '#bridge/publishing-failure-code.ts'
import type { PublishingStage } from '#bridge/publishing-snapshot.ts'
import { oneOf } from '#bridge/shapes.ts'
import { ActivityWatchdog, type ActivityWatchdogOptions } from '../../core/activity-watchdog.ts'
import {
  diagnosticFailureCode,
  publishingFailureCode,
} from '../../diagnostics/events/failure-code.ts'
import type { PublishingJournalRecord } from '../journal/journal-record.ts'
import { marksOf } from '../publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../publishing-platforms.ts'
import type { HeldTask } from './held-task.ts'
import type { TaskOperation } from './task-operation.ts'

/** Somebody wanted it to end. */
const isStop = oneOf(['SESSION_CHANGED', 'EXECUTION_STOPPED', 'USER_CANCELLED'])

/** Tells the diagnostics of a failure that we should hear of. Never throws. */
export function diagnose(
  { core, record }: HeldTask,
  error: unknown,
  stage: 'preparation' | 'prepare' | 'execution' | 'session-refresh',
  platformStage: PublishingStage = 'opening',
): void {
  const ownCode = failureCodeOf(error)
  if (isStop(ownCode) || pendingKind(ownCode)) return
  const isOfPlatform = stage === 'execution' && record.claim && platformOfCode(ownCode)
  const code = diagnosticFailureCode(error) ?? (isOfPlatform && publishingFailureCode(error))
  if (!code) return
  const details = { ...marksOf(error).diagnostic, ...scriptDetails(record) }
  core.tell({ code, stage, ...(record.claim && { ...taskFacts(record), platformStage, details }) })
}

/** Reports when the operation stands still. It never stops it. */
export function watchForStalls(
  held: HeldTask,
  operation: TaskOperation,
  limits: Pick<ActivityWatchdogOptions, 'thresholdMs' | 'assertCurrent'>,
): void {
  const code = `${PUBLISHING_PLATFORMS[held.claim.task.platformKey].errorPrefix}_STALLED`
  operation.watchdog?.close()
  operation.watchdog = new ActivityWatchdog({
    ...limits,
    clock: held.core.now,
    signal: operation.signal,
    collect: () => operation.inspect?.(),
    report(stall) {
      const diagnostic = { ...stall, observation: true }
      diagnose(held, { code, diagnostic }, 'execution', operation.stage)
    },
  })
}

/** The code that an error carries itself; empty when it has none. */
export function failureCodeOf(error: unknown): string {
  const { code } = marksOf(error)
  return typeof code === 'string' ? code : ''
}

export function taskFacts({ taskId, claim, phase }: PublishingJournalRecord) {
  return { taskId, platformKey: claim?.task.platformKey, attempt: claim?.attempt, phase }
}

export function scriptDetails({
  pageScripts,
  pageScriptBinding: binding,
}: Pick<PublishingJournalRecord, 'pageScripts' | 'pageScriptBinding'>) {
  return {
    ...(pageScripts && { pageScripts }),
    ...(binding && { scriptContract: binding.contract }),
    ...(binding?.source === 'pack' && { scriptSha256: binding.sha256 }),
  }
}
