import { hostMarks } from '../../../../publishing/window/page/host-marks.ts'
import { removeReviewNotice, showReviewNotice } from '../../../kit/page/review-notice.ts'
import type { ExpectedNote } from '../final-form-contract.ts'
import { takeSnapshot } from './form-snapshot.ts'

const CHANGED =
  '标题、正文、话题、图片或 AI 创作声明与任务不一致，或图片列表已收起。请恢复后再点击发布。'
const SENT = '发布请求已提交，请勿重复点击，正在等待小红书返回结果。'

/**
 * From now on no command runs in this document, and the click is the person's. It passes once, and only
 * with the note of the task. When the task has ended, the page is all theirs.
 */
export default function releaseForPerson(expected: ExpectedNote): true {
  const marks = hostMarks()
  const holds = () => takeSnapshot(expected) !== undefined
  let isSent = false
  marks.__vyrPublishingManualMode = true
  document.addEventListener(
    'publish',
    (event) => {
      if (marks.__vyrPublishingRetained === true) return
      if (!isSent && holds()) {
        isSent = true
        return removeReviewNotice()
      }
      event.stopImmediatePropagation()
      event.preventDefault()
      const isSettled = () => marks.__vyrPublishingRetained === true || (!isSent && holds())
      showReviewNotice(isSent ? SENT : CHANGED, isSettled)
    },
    true,
  )
  return true
}
