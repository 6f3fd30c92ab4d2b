/** The controls and panels that put an image into the body. The cover's and the avatar's look alike. */
import { all, innermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { imageInputs } from '../../kit/page/images.ts'
import { isDisabled } from '../../kit/staged/page/publish-controls.ts'
import { wordsOf } from '../../kit/staged/page/staged-page.ts'
import { BUTTONS, DIALOG, HEADING, PUBLICATION_SUBJECT, shown } from './wechat-mp-page.ts'

export const TOOLBAR_ENTRY = '#js_media_list #js_editor_insertimage'

const TOOLBAR_ENTRIES = `${TOOLBAR_ENTRY},.edui-for-insertimage`
const DIALOGS = `${DIALOG},.edui-dialog`
const UPLOAD_PANEL = '.image-upload-panel'
const COVER_OR_AVATAR = '[class*="cover"],[id*="cover"],[aria-label*="封面"],[class*="avatar"]'
const OTHER_SUBJECT = /封面|裁剪|头像|创作来源/u
const SCOPE_MARK = 'data-vyr-image-picker'

export function imagePanels(): HTMLElement[] {
  const panels = shown(`${DIALOGS},${UPLOAD_PANEL}`).filter((panel) => {
    const heading = panel.querySelector(`${HEADING},.edui-dialog-caption`)
    const subject = heading ? wordsOf(heading) : canonicalText(panel.ariaLabel)
    if (OTHER_SUBJECT.test(subject) || PUBLICATION_SUBJECT.test(subject)) return false
    return isForBody(panel) && (panel.matches(UPLOAD_PANEL) || /图片|配图|image/iu.test(subject))
  })
  return innermost(panels)
}

export function imageEntries(): HTMLElement[] {
  const entries = shown(`${BUTTONS},label,[title],[aria-label],${TOOLBAR_ENTRIES}`).filter(
    (entry) =>
      (entry.matches(TOOLBAR_ENTRIES) || /^(?:插入|添加|上传)?图片$/u.test(labelOf(entry))) &&
      isForBody(entry) &&
      !isDisabled(entry) &&
      !entry.closest(DIALOGS) &&
      !submitsForm(entry),
  )
  return innermost(entries)
}

export function localUploadEntries(scope: Element): HTMLElement[] {
  return pressable(scope, `${BUTTONS},label`, ['本地上传', '上传图片', '选择图片', '上传本地图片'])
}

export function insertControls(scope: Element): HTMLElement[] {
  return pressable(scope, BUTTONS, ['插入图片', '插入', '确定', '确认', '完成'])
}

/** One that doesn't say what it takes may be for anything. */
export function fileInputs(scope: Element): HTMLInputElement[] {
  return imageInputs(scope).filter(
    (input) => input.accept && isForBody(input) && !isDisabled(input),
  )
}

/** The host answers only a file chooser whose input lies in the marked element. */
export function markUploadScope(scope: Element): void {
  for (const marked of all(document, `[${SCOPE_MARK}]`)) marked.removeAttribute(SCOPE_MARK)
  scope.setAttribute(SCOPE_MARK, 'body')
}

function pressable(scope: Element, selector: string, labels: readonly string[]): HTMLElement[] {
  return innermost(
    shown(selector, scope).filter(
      (control) => labels.includes(labelOf(control)) && !isDisabled(control),
    ),
  )
}

function labelOf(control: HTMLElement): string {
  return canonicalText(control.ariaLabel || control.title || control.textContent)
}

function isForBody(element: Element): boolean {
  return element.closest(COVER_OR_AVATAR) === null
}

function submitsForm(entry: Element): boolean {
  const { form, type } = entry as Partial<HTMLButtonElement>
  return Boolean(form) && type === 'submit'
}
