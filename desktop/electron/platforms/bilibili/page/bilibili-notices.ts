/** What the platform says against a publication. The article itself may say anything. */
import { EDITABLE } from '../../../page/editing.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, CONCEALED } from '../../../page/visibility.ts'
import { isAnswer } from '../../kit/page/click-answer.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import { ERROR_NOTICES, findProblem, shownNotices } from '../../kit/staged/page/platform-problem.ts'
import type { PlatformProblem } from '../../kit/staged/staged-commands.ts'
import { allFields } from './bilibili-fields.ts'

const WRITTEN_BY_PEOPLE = '[contenteditable],article,textarea'
const MEMBERSHIP = /(?:答题转正|成为正式会员)后才能发布专栏|转正(?:答题)?后才[能可]发布专栏/u
const QUOTA_REACHED = /(?:已达|达到)(?:当日|今日|每日)投稿上限/u
const VERIFICATION_OVER = /^-352$|验证码已?(?:过期|失效)/u

const DAILY_QUOTA_EXCEEDED = {
  code: 'DAILY_QUOTA_EXCEEDED',
  message:
    'B站提示已达到当日投稿上限，本次未继续提交。请保留或保存草稿，待平台额度恢复后重试；其他平台任务会继续',
}
const VERIFICATION_REJECTED = {
  code: 'VERIFICATION_REJECTED',
  message:
    'B站安全验证未通过或已失效，本次提交未完成。请在保留的发布窗口重新点击发布并完成新的验证码，再核对平台结果；不要重复创建任务',
}

export function demandsMembership(): boolean {
  const outside = `${WRITTEN_BY_PEOPLE},input,#read-article-holder,.article-content`
  const prompts = shortTexts('p,span,div,[role="alert"],[role="dialog"]', outside)
  return prompts.some((text) => MEMBERSHIP.test(text))
}

/** The one notice that forbids a click: the platform would take nothing but a draft. */
export function findReachedQuota(): PlatformProblem | undefined {
  const outside = `${WRITTEN_BY_PEOPLE},[role="textbox"],${CONCEALED}`
  const warnings = shortTexts('.warn-notice,[role="alert"],.vui_toast', outside)
  const isReached = (text: string) => QUOTA_REACHED.test(text) && text.includes('只能保存草稿')
  return warnings.some(isReached) ? DAILY_QUOTA_EXCEEDED : undefined
}

/** What has come since the publish click. */
export function findBilibiliProblem(): PlatformProblem | null {
  const notices = shownNotices(`${ERROR_NOTICES},.vui_toast`, EDITABLE)
  const isOver = (notice: Element) => VERIFICATION_OVER.test(wordsOf(notice)) && isAnswer(notice)
  if (notices.some(isOver)) return VERIFICATION_REJECTED
  return findReachedQuota() ?? findProblem(notices)
}

function shortTexts(selector: string, outside: string): string[] {
  const fields = allFields()
  return allVisible(document, selector, { ...SHOWN, inherited: true, outside })
    .filter((notice) => !fields.some((field) => notice.contains(field)))
    .map((notice) => canonicalText(notice.innerText))
    .filter((text) => text.length <= 160)
}
