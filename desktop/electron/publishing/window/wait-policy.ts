import { membersOf } from '../../core/foreign-data.ts'
import { platformOfWindowFailure } from '../publishing-platforms.ts'

/**
 * Publishing has two clocks: polling a page is frequent and cheap, while a person or a platform's review
 * may take hours. Neither observing nor retrying ever authorises a submission.
 */

export const PUBLISHING_EXTERNAL_WAIT_MS = 8 * 60 * 60 * 1000
export const PUBLISHING_RESULT_REFRESH_MS = 30_000
export const PUBLISHING_READ_RETRY_MS = 10_000

const SERVICE_FAILURE = /^CLOUD_(?:UNAVAILABLE|REQUEST_FAILED)$/u

/** Whether a read-only look at a result may be tried again after this failure. */
export function retryablePublishingRead(error: unknown): boolean {
  const code = membersOf(error).code
  if (typeof code !== 'string') return false
  if (SERVICE_FAILURE.test(code)) return true
  const platformKey = platformOfWindowFailure(code)
  // CSDN's failures end a recheck at once, and Xiaohongshu recovers its receipts in its own way.
  return platformKey !== undefined && platformKey !== 'csdn' && platformKey !== 'xiaohongshu'
}
