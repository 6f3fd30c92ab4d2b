import { membersOf } from '../../core/foreign-data.ts'

/**
 * Publishing has two clocks: polling a page is frequent and cheap, while a person or a platform's review
 * may take hours. Neither observing nor retrying ever authorises a submission.
 */

export const PUBLISHING_EXTERNAL_WAIT_MS = 8 * 60 * 60 * 1000
export const PUBLISHING_RESULT_REFRESH_MS = 30_000
export const PUBLISHING_READ_RETRY_MS = 10_000

const SERVICE_FAILURE = /^CLOUD_(?:UNAVAILABLE|REQUEST_FAILED)$/u
// CSDN's failures end a recheck at once, and Xiaohongshu recovers its receipts in its own way.
const WINDOW_FAILURE =
  /^(?:ZH|SH|NE|TT|BJH|DY|WX|BL|CTRIP|DYC)_(?:LOAD_FAILED|EDITOR_TIMEOUT|EDITOR_EXECUTION_FAILED|WINDOW_CLOSED)$/u

/** Whether a read-only look at a result may be tried again after this failure. */
export function retryablePublishingRead(error: unknown): boolean {
  const code = membersOf(error).code
  return typeof code === 'string' && (SERVICE_FAILURE.test(code) || WINDOW_FAILURE.test(code))
}
