/** The controls and panels that put an image into the body. The cover's and the avatar's look alike. */
import { innermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { entryLabel, isForBody } from '../../kit/page/body-image-entries.ts'
import { imageInputs } from '../../kit/page/images.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { isDisabled } from '../../kit/staged/page/publish-controls.ts'
import { BUTTONS, DIALOG, HEADING, PUBLICATION_SUBJECT, shown } from './wechat-mp-page.ts'

export const TOOLBAR_ENTRY = '#js_media_list #js_editor_insertimage'

const TOOLBAR_ENTRIES = `${TOOLBAR_ENTRY},.edui-for-insertimage`
const DIALOGS = `${DIALOG},.edui-dialog`
const UPLOAD_PANEL = '.image-upload-panel'
const OTHER_SUBJECT = /封面|裁剪|头像|创作来源/u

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
      (entry.matches(TOOLBAR_ENTRIES) || /^(?:插入|添加|上传)?图片$/u.test(entryLabel(entry))) &&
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

function pressable(scope: Element, selector: string, labels: readonly string[]): HTMLElement[] {
  return innermost(
    shown(selector, scope).filter(
      (control) => labels.includes(entryLabel(control)) && !isDisabled(control),
    ),
  )
}

function submitsForm(entry: Element): boolean {
  const { form, type } = entry as Partial<HTMLButtonElement>
  return Boolean(form) && type === 'submit'
}
