import { allVisible } from '../../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../page/page-basics.ts'
import type { PlatformProblem } from '../staged-commands.ts'

export const ERROR_NOTICES =
  '[role="alert"],.ant-message-error,.el-message--error,.toast-error,.error-message,.form-error,.weui-desktop-toast__wrp'

const VERIFICATION = /验证码|安全验证|扫码验证|身份验证|操作频繁/u
const REJECTION = /失败|不能为空|请填写|请上传|请添加|不符合|超出|限制|封禁|敏感|违规/u

export function noticeTexts(selector = ERROR_NOTICES, outside?: string): string[] {
  return allVisible(document, selector, { ...SHOWN, outside })
    .map(wordsOf)
    .filter((text) => text.length <= 500)
}

/** What the page's notices say against a publication. */
export function findProblem(notices = noticeTexts()): PlatformProblem | null {
  if (notices.some((text) => VERIFICATION.test(text))) {
    return {
      code: 'VERIFICATION_REQUIRED',
      message: '平台要求安全验证，请在平台窗口处理后重新核对任务',
    }
  }
  return notices.some((text) => REJECTION.test(text))
    ? { code: 'PLATFORM_REJECTED', message: '平台显示填写或提交错误，请检查保留的发布窗口' }
    : null
}
