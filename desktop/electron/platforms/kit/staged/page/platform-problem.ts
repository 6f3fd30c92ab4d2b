import { allVisible } from '../../../../page/visibility.ts'
import { isAnswer } from '../../page/click-answer.ts'
import { SHOWN, wordsOf } from '../../page/page-basics.ts'
import type { PlatformProblem } from '../staged-commands.ts'

export const ERROR_NOTICES =
  '[role="alert"],.ant-message-error,.el-message--error,.toast-error,.error-message,.form-error,.weui-desktop-toast__wrp'

const VERIFICATION = /验证码|安全验证|扫码验证|身份验证|操作频繁/u
const REJECTION = /失败|不能为空|请填写|请上传|请添加|不符合|超出|限制|封禁|敏感|违规/u

export function shownNotices(selector = ERROR_NOTICES, outside?: string): HTMLElement[] {
  return allVisible(document, selector, { ...SHOWN, outside }).filter(
    (notice) => wordsOf(notice).length <= 500,
  )
}

/**
 * What the page's notices have said against the publication since its click. Those of before may speak of
 * anything, for days, and forbid nothing.
 */
export function findProblem(notices = shownNotices()): PlatformProblem | null {
  const answers = notices.filter((notice) => isAnswer(notice)).map(wordsOf)
  if (answers.some((words) => VERIFICATION.test(words))) {
    return {
      code: 'VERIFICATION_REQUIRED',
      message: '平台要求安全验证，请在平台窗口处理后重新核对任务',
    }
  }
  return answers.some((words) => REJECTION.test(words))
    ? { code: 'PLATFORM_REJECTED', message: '平台显示填写或提交错误，请检查保留的发布窗口' }
    : null
}
