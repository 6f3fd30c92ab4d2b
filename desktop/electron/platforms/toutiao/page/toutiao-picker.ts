/** The dialog in which an image is uploaded or chosen, for the body and for the cover alike. */
import { innermost, only, outermost } from '../../../page/elements.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { backgroundAddress, isLoaded, sourceOf } from '../../kit/page/images.ts'
import type { ImageAnswer } from '../toutiao-commands.ts'
import { DIALOG_CLASSES } from './toutiao-barrier.ts'
import { imageKey, platformImageKey } from './toutiao-body.ts'
import {
  allShown,
  findLabelledControls,
  isUsable,
  labelOf,
  safeClick,
  shownText,
} from './toutiao-controls.ts'
import { findEditor } from './toutiao-fields.ts'
import type { UploadRecord } from './toutiao-records.ts'

const LAYERS = `[role="dialog"],${DIALOG_CLASSES},[class*="drawer"],[class*="Drawer"]`
const BUSY = '[class*="uploading"],[class*="loading"],[role="progressbar"]'
const CARDS = '.byte-tabs-content-item-active .pgc-text-img .resource-item-txt'
const CONFIRM_LABELS = ['确定', '确认', '插入', '插入图片', '确认插入', '完成', '确定裁剪']

export interface CoverChoice {
  card: HTMLElement
  key: string
  selected: boolean
}

/** The header, body and footer of one dialog count as one picker. */
export function openPickers(): HTMLElement[] {
  const body = findEditor()?.body ?? null
  const layers = allShown(document, LAYERS).filter(
    (layer) => !layer.contains(body) && /图片|封面|本地上传/u.test(shownText(layer)),
  )
  const dialogs = layers.filter((layer) => layer.role === 'dialog')
  return dialogs.length > 0 ? innermost(dialogs) : outermost(layers)
}

/** The body's images, as the picker's open tab offers them. */
export function coverChoices(picker: Element): CoverChoice[] {
  return allShown(picker, CARDS).map((card) => {
    const preview = only(allShown(card, ':scope > span.img-span'))
    const key = preview ? platformImageKey(backgroundAddress(preview)) : ''
    return { card, key, selected: card.classList.contains('checked') }
  })
}

export function selectedChoice(picker: Element): CoverChoice | undefined {
  return only(coverChoices(picker).filter(({ selected }) => selected))
}

export function selectedCoverMatches(picker: Element, upload: UploadRecord): boolean {
  const key = selectedChoice(picker)?.key
  return Boolean(key) && key === upload.expectedKey && key === upload.selectedKey
}

export function previewsIn(picker: Element): HTMLImageElement[] {
  return allShown<HTMLImageElement>(picker, 'img').filter(
    (image) =>
      isLoaded(image) && (imageKey(image) || /^(?:blob:|data:image\/)/u.test(sourceOf(image))),
  )
}

/** Clicks the confirm button once the preview is ready, and never twice. */
export function confirmPicker(upload: UploadRecord | undefined): ImageAnswer {
  if (!upload?.injected && !upload?.selectedKey) {
    return { confirmed: false, reason: 'inactive-picker' }
  }
  const [picker, another] = openPickers()
  if (!picker) {
    upload.confirmed = true
    return { confirmed: true }
  }
  if (another) return { confirmed: false, reason: 'multiple-pickers' }
  if (/上传失败|图片处理失败/u.test(shownText(picker))) return { confirmed: false, failed: true }
  const reason = whyUnready(picker, upload)
  if (reason) return { confirmed: false, reason }
  if (upload.confirmed) return { confirmed: true, reason: 'confirm-sent' }

  const [button, second] = confirmButtons(picker)
  if (!button) return { confirmed: false, reason: 'confirm-missing' }
  if (second) return { confirmed: false, reason: 'confirm-ambiguous' }
  const confirmed = safeClick(button)
  upload.confirmed = confirmed
  upload.selectionVerified = confirmed && upload.backgroundChoice
  return { confirmed, reason: confirmed ? 'confirm-sent' : 'confirm-blocked' }
}

function whyUnready(picker: HTMLElement, upload: UploadRecord): string | undefined {
  const { backgroundChoice, selectedKey } = upload
  if (backgroundChoice && !selectedCoverMatches(picker, upload)) return 'selected-preview-changed'
  if (allShown(picker, BUSY).length > 0 || /正在上传|上传中|处理中/u.test(shownText(picker))) {
    return 'upload-pending'
  }
  if (backgroundChoice) return undefined
  const keys = previewsIn(picker).map(imageKey)
  if (keys.length === 0) return 'preview-unavailable'
  if (selectedKey) return keys.includes(selectedKey) ? undefined : 'selected-preview-changed'
  return keys.length > 1 ? 'preview-ambiguous' : undefined
}

/** A button wraps its label in an element of its own, which is never disabled. */
function confirmButtons(picker: Element): HTMLElement[] {
  const owners = findLabelledControls(picker, CONFIRM_LABELS).map(
    (label) => label.closest<HTMLElement>(BUTTONS) ?? label,
  )
  return [...new Set(owners)].filter(
    (button) =>
      picker.contains(button) && isUsable(button) && CONFIRM_LABELS.includes(labelOf(button)),
  )
}
