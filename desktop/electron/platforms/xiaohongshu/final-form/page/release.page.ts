import { blockEvent } from '../../../../publishing/window/page/hold-click.ts'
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

/**
 * From now on no command runs in this document, and the click is the person's. It passes once, and only
 * with the note of the task.
 */
export default function releaseForPerson(expected: ExpectedNote): true {
  const marks = hostMarks()
  const click = personsClick()
  const holds = () => takeSnapshot(expected) !== undefined
  marks.__vyrPublishingManualMode = true
  document.addEventListener(
    'publish',
    (event) => {
      // When the task has ended, the page is all theirs.
      if (marks.__vyrPublishingRetained) return
      const isSent = click.passedAt !== undefined
      if (!isSent && holds()) {
        click.passedAt = Date.now()
        return removeReviewNotice()
      }
      blockEvent(event)
      const isSettled = () => click.passedAt === undefined && holds()
      showReviewNotice(isSent ? PASSED_NOTICE : CHANGED, isSettled)
    },
    true,
  )
  return true
}
