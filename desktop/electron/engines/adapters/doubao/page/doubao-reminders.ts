import { withoutBlanks } from '../../../../page/page-text.ts'
import { captionOf, isEnabled, queryAll, renderedText } from '../../../page/chat-page.ts'

const BUTTONS = [
  'div.flex.h-560 > div.relative.flex > button.cursor-pointer.self-center',
  '[role="dialog"] button',
  '[role="dialog"] [role="button"]',
  '[aria-modal="true"] button',
  '[aria-modal="true"] [role="button"]',
  '[class*="modal"] button',
  '[class*="Modal"] button',
  '[class*="dialog"] button',
  '[class*="Dialog"] button',
]
const DIALOG =
  '[role="dialog"],[aria-modal="true"],[class*="modal"],[class*="Modal"],[class*="dialog"],[class*="Dialog"],div.flex.h-560'
const LATER =
  /^(?:下次提醒我|下次再说|暂不开启|暂不需要|稍后再说|以后再说|我知道了|知道了|不再提示|跳过)$/u

/** A dialog about any of these is the user's own business. */
const SERIOUS = [
  /登录|注册|扫码|二维码|退出账号|signin|login/iu,
  /验证码|安全验证|滑块|实名|手机号|短信|密码|captcha/iu,
  /同意|隐私|协议|条款|授权/u,
  /付费|支付|购买|开通会员|订阅|充值|删除|清空/u,
]
const MAX_REMINDER_CHARS = 800

/** Closes the harmless reminders that cover the composer, each at most once. True if there was one. */
export function dismissReminders(isVisible: (element: Element) => boolean): boolean {
  const marked = document as Document & { __vyrDoubaoClosedModals?: WeakSet<Element> }
  const closed = (marked.__vyrDoubaoClosedModals ??= new WeakSet())
  let dismissed = false
  for (const button of queryAll(BUTTONS)) {
    if (closed.has(button) || !isVisible(button) || !isEnabled(button)) continue
    const dialog = button.closest<HTMLElement>(DIALOG)
    if (
      !LATER.test(withoutBlanks(captionOf(button))) ||
      !dialog ||
      !isVisible(dialog) ||
      !isHarmless(dialog)
    )
      continue
    closed.add(button)
    button.click()
    dismissed = true
  }
  return dismissed
}

function isHarmless(dialog: HTMLElement): boolean {
  const text = withoutBlanks(renderedText(dialog))
  return (
    !dialog.querySelector('input,textarea,select,[contenteditable="true"],iframe') &&
    text.length <= MAX_REMINDER_CHARS &&
    !SERIOUS.some((words) => words.test(text))
  )
}
