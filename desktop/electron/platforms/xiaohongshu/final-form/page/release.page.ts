import { hostMarks } from '../../../../publishing/window/page/host-marks.ts'
import {
  PASSED_NOTICE,
  removeReviewNotice,
  showReviewNotice,
} from '../../../../publishing/window/page/review-notice.ts'
import type { ExpectedNote } from '../final-form-contract.ts'
import { takeSnapshot } from './form-snapshot.ts'
import { personsClick } from './persons-click.ts'

const CHANGED =
  '标题、正文、话题、图片或 AI 创作声明与任务不一致，或图片列表已收起。请恢复后再点击发布。'

const MAYBE_SENT =
  '已经点击过发布，请先在笔记管理核对结果，避免重复发布。如确认没有发布，可在几秒后再次点击。'
/** Whoever clicks on and on hasn't read it. */
const READING_MS = 5000

/**
 * From now on no command runs in this document, and the click is the person's. It passes once, and only
 * with the note of the task. When the task has ended, the page is all theirs. But a lost answer ends it at
 * once, and who then simply clicks again could publish twice: so they are told first.
 */
export default function releaseForPerson(expected: ExpectedNote): true {
  const marks = hostMarks()
  const click = personsClick()
  const isTheirs = () => marks.__vyrPublishingRetained === true
  const holds = () => takeSnapshot(expected) !== undefined
  let toldAt = Infinity
  marks.__vyrPublishingManualMode = true
  if (click.isFollowed) return true
  click.isFollowed = true
  document.addEventListener(
    'publish',
    (event) => {
      const isSent = click.passedAt !== undefined
      const passes = isTheirs() ? !isSent || Date.now() - toldAt >= READING_MS : !isSent && holds()
      if (passes) {
        click.passedAt = Date.now()
        toldAt = Infinity
        return removeReviewNotice()
      }
      event.stopImmediatePropagation()
      event.preventDefault()
      if (isSent) toldAt = Date.now()
      const wasTheirs = isTheirs()
      const isSettled = () =>
        !wasTheirs && (isTheirs() || (click.passedAt === undefined && holds()))
      const sentNotice = wasTheirs ? MAYBE_SENT : PASSED_NOTICE
      showReviewNotice(isSent ? sentNotice : CHANGED, isSettled)
    },
    true,
  )
  return true
}
