import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'

/**
 * Publishing has two clocks: polling a page is frequent and cheap, while a person or a platform's review
 * may take hours. Neither observing nor retrying ever authorises a submission.
 */

export const PUBLISHING_EXTERNAL_WAIT_MS = 8 * 60 * 60 * 1000
export const PUBLISHING_RESULT_REFRESH_MS = 30_000
export const PUBLISHING_READ_RETRY_MS = 10_000

/** Stages in which a task waits for a person or the platform, and not for itself. */
export const EXTERNAL_PUBLISHING_STAGES: ReadonlySet<string> = new Set([
  'login',
  'admin-scan',
  'verification',
  'account-action',
  'pending-review',
  'platform-fields',
  'platform-review',
  'result-link',
  'verifying',
])

const READS = new Set([
  'inspect',
  'check',
  'intent',
  'status',
  'result-target',
  'result-status',
  'confirmation-target',
  'public',
  'longform-public',
  'runtime-state',
  'music-state',
  'cover-state',
  'video-uploads',
])
const READS_ON_REQUEST = new Set(['ai', 'fields', 'cover'])

/** Whether a page command only looks, so that it neither ends a wait nor needs the input slot. */
export function publishingWaitRead(name: string, input?: unknown): boolean {
  return READS.has(name) || (READS_ON_REQUEST.has(name) && isRecord(input) && input.write === false)
}

const SERVICE_FAILURE = /^CLOUD_(?:UNAVAILABLE|REQUEST_FAILED)$/u
// CSDN's failures end a recheck at once, and Xiaohongshu recovers its receipts in its own way.
const WINDOW_FAILURE =
  /^(?:ZH|SH|NE|TT|BJH|DY|WX|BL|CTRIP|DYC)_(?:LOAD_FAILED|EDITOR_TIMEOUT|EDITOR_EXECUTION_FAILED|WINDOW_CLOSED)$/u

/** Whether a read-only look at a result may be tried again after this failure. */
export function retryablePublishingRead(error: unknown): boolean {
  const code = membersOf(error).code
  return typeof code === 'string' && (SERVICE_FAILURE.test(code) || WINDOW_FAILURE.test(code))
}
