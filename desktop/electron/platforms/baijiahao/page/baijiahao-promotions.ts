/** Closes the platform's advertisements for itself, and nothing that could matter to the user. */
import { EDITABLE } from '../../../page/editing.ts'
import { all, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { BUTTONS, findPressable } from '../../kit/page/controls.ts'
import { documentMarks, SHOWN, wordsOf } from '../../kit/page/page-basics.ts'

const MODALS = '.cheetah-modal-root .cheetah-modal[role="dialog"]'
const MODAL_CLOSE = 'button[type="button"][aria-label="关闭"],button.cheetah-modal-close'
const TIPS = '.client_pages_root_components_topTip :is([class*="topTip-fixPop"],[class*="fix-pop"])'
const TIP_CLOSE = '[class*="btn-close"],button[aria-label*="关闭"],[aria-label="关闭弹窗"]'

/** Either editor is one of these, or lies in one. */
const FIELDS = `input,textarea,select,${EDITABLE},.ProseMirror,iframe`
const MATTERS =
  /验证|安全|扫码|二维码|实名|手机|短信|密码|登录|发布确认|确认发布|草稿|保存|删除|撤回|下线|封面|图片|本地上传|裁剪|上传|违规|风险/u
const HARMLESS_CHOICE =
  /^(?:立即体验|去体验|我知道了|知道了|关闭|跳过|稍后再说|暂不开启|不再提示|免费试用)$/u
const PROMOTES = /AI创作搭子|立即体验|新功能|限时|活动|体验助手/u

export function dismissPromotions(): void {
  for (const modal of allVisible(document, MODALS, SHOWN)) {
    const close = closeControlOf(modal, MODAL_CLOSE)
    if (close && onlyPromotes(modal, close)) clickOnce(close)
  }
  for (const tip of allVisible(document, TIPS, SHOWN)) {
    const close = closeControlOf(tip, TIP_CLOSE)
    if (close) clickOnce(close)
  }
}

function closeControlOf(box: HTMLElement, selector: string): HTMLElement | undefined {
  if (box.querySelector(FIELDS) || MATTERS.test(wordsWithPictures(box))) return undefined
  return only(findPressable(box, selector, SHOWN))
}

function onlyPromotes(modal: HTMLElement, close: HTMLElement): boolean {
  const choices = allVisible(modal, `${BUTTONS},a`, SHOWN).filter((other) => !close.contains(other))
  return choices.length > 0
    ? choices.every((choice) => HARMLESS_CHOICE.test(wordsOf(choice)))
    : PROMOTES.test(wordsWithPictures(modal))
}

function wordsWithPictures(box: HTMLElement): string {
  const pictures = all<HTMLImageElement>(box, 'img[alt]').map(({ alt }) => canonicalText(alt))
  return [wordsOf(box), ...pictures].join(' ')
}

function clickOnce(close: HTMLElement): void {
  const marks = documentMarks<{ __vyrBaijiahaoClosedModals: WeakSet<Element> }>()
  const closed = (marks.__vyrBaijiahaoClosedModals ??= new WeakSet())
  if (closed.has(close)) return
  closed.add(close)
  close.click()
}
