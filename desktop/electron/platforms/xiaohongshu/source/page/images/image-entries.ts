/** The controls through which the editor takes an image for its body. */
import { all, innermost } from '../../../../../page/elements.ts'
import { allVisible } from '../../../../../page/visibility.ts'
import { entryLabel, isForBody } from '../../../../kit/page/body-image-entries.ts'
import { DIALOGS } from '../editor-fields.ts'

/**
 * Deliberately wide, as editors build their controls from many elements. The filter in
 * findImageEntries narrows it down.
 */
const ENTRIES = 'button,[role="button"],label,a,[title],[aria-label],.ql-image'
const ENTRY_LABELS = ['图片', '插入图片', '添加图片', '上传图片']
const TOOLBAR_BUTTON = '.edit-page .header .menu-items-container button.menu-item'
/** The toolbar's buttons have no labels; only this drawing tells which is for images. */
const IMAGE_GLYPH = ['M6.91635 8.25017C6.17997', 'M14.583 2.0835H5.41634']

const IMAGE_PANELS = '.image-upload-panel,.image-dialog'
const HEADINGS = '[role="heading"],h1,h2,h3,.el-dialog__title,.ant-modal-title,.d-modal-title'

/**
 * Returns every match, so that the caller can refuse when there is more than one. Controls inside
 * dialogs are left out, because findUploadPanels answers for those.
 */
export function findImageEntries(): HTMLElement[] {
  const entries = allVisible(document, ENTRIES).filter(
    (entry) =>
      isEnabled(entry) &&
      isForBody(entry) &&
      !entry.closest(DIALOGS) &&
      !submitsForm(entry) &&
      (entry.matches('.ql-image') ||
        isLongFormButton(entry) ||
        ENTRY_LABELS.includes(entryLabel(entry))),
  )
  // A button and the label around it can both match; keeping the innermost counts them as one
  // entry.
  return innermost(entries)
}

export function isLongFormButton(entry: Element): boolean {
  const drawings = all(entry, 'svg[viewBox="0 0 20 20"] path').map((path) => path.getAttribute('d'))
  return (
    entry.matches(TOOLBAR_BUTTON) &&
    IMAGE_GLYPH.every((start) => drawings.some((drawing) => drawing?.startsWith(start)))
  )
}

export function findUploadPanels(): HTMLElement[] {
  const panels = allVisible(document, `${DIALOGS},${IMAGE_PANELS}`).filter((panel) => {
    // The aria label is used only when there is no heading element. An empty heading stays an
    // empty text, and the panel then needs one of the IMAGE_PANELS classes.
    const heading = panel.querySelector(HEADINGS)?.textContent ?? panel.ariaLabel ?? ''
    return (
      isForBody(panel) &&
      !/封面|裁剪|头像|发布|发表|群发|提交审核/u.test(heading) &&
      (/图片|配图|image/iu.test(heading) || panel.matches(IMAGE_PANELS))
    )
  })
  return innermost(panels)
}

/**
 * Labels are compared whole, so a button that merely contains one of the words is not found.
 */
export function findButtons(scope: Element, labels: readonly string[]): HTMLElement[] {
  const buttons = allVisible(scope, 'button,[role="button"],a,label')
  return innermost(
    buttons.filter((found) => isEnabled(found) && labels.includes(entryLabel(found))),
  )
}

/**
 * The control's own state is not enough: inert or aria-disabled on an element around it disables
 * it too.
 */
export function isEnabled(control: Element): boolean {
  return (
    !control.matches(':disabled,.disabled') && !control.closest('[inert],[aria-disabled="true"]')
  )
}

/**
 * A button's type is 'submit' by default, so the type alone says little. Only together with a form
 * would a click send something.
 */
function submitsForm(entry: Element): boolean {
  return entry instanceof HTMLButtonElement && entry.type === 'submit' && entry.form !== null
}
