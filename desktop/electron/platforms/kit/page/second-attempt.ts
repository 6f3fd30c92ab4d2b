import { PASSED_NOTICE, showReviewNotice } from '../../../publishing/window/page/review-notice.ts'
import { controlLabel } from './controls.ts'
import { wordsOf } from './page-basics.ts'
import { DIALOGS } from './platform-question.ts'
import { blockEvent } from '../../../publishing/window/page/hold-click.ts'

const PRESSED = 'button,a,[role="button"]'
const PUBLISHES_AGAIN = /^(?:重新|再次)(?:发布|发表|提交|投稿)$/u
const TRIES_AGAIN = /^(?:点击|立即)?重试$|^再试一次$/u
/** Whatever else a page tries again, such as a challenge, is free. */
const HAS_FAILED = /(?:发布|发表|提交|投稿)(?:未成功|失败|超时|异常)/u

/** Whether this is a click on the button with which a platform offers to publish again. */
export function isSecondAttempt({ type, target }: Event): boolean {
  if (type !== 'click') return false
  const pressed = (target as Element).closest?.(PRESSED) ?? (target as Element)
  const label = controlLabel(pressed)
  return (
    PUBLISHES_AGAIN.test(label) ||
    (TRIES_AGAIN.test(label) &&
      HAS_FAILED.test(wordsOf(pressed.closest(DIALOGS) ?? pressed.parentElement)))
  )
}

/**
 * Blocks such a click, and answers whether it was one. For use once a click has passed: a publication that
 * the page calls failed may have arrived.
 */
export function blockSecondAttempt(event: Event): boolean {
  if (!isSecondAttempt(event)) return false
  blockEvent(event)
  showReviewNotice(PASSED_NOTICE)
  return true
}
