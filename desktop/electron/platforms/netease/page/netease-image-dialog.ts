import { selectMarker } from '../../../page/editing.ts'
import { all, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { PickerAnswer } from '../../kit/common-commands.ts'
import { BUTTONS, controlLabel, findPressable, labelled } from '../../kit/page/controls.ts'
import { answerUploadOffer, declaredImageInputs, isLoaded } from '../../kit/page/images.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import type { NeteaseCommands } from '../netease-commands.ts'
import { imageKey } from './netease-content.ts'
import { findEditor } from './netease-fields.ts'

const IMAGE_BUTTON = `:is(${BUTTONS}):is(:has(img[src*="icon_image"]),[aria-label="插入图片"])`
const PICTURE = '.picture-container img'
const LOCAL_UPLOAD = ['本地上传', '上传图片', '选择图片', '上传本地图片']
const CONFIRMATION = /^(?:确定|确认|插入|插入图片|确认插入)(?:\(1\)|（1）)?$/u

interface Request {
  marker: string
}

/** The image for which the dialog was opened. */
const marks = globalThis as { __vyrNeteaseImage?: Request & { confirmed: boolean } }

export function selectImageMarker({ marker }: Request): { selected: boolean } {
  return { selected: openDialogs().length === 0 && selectInBody(marker) }
}

export function openImageDialog({ marker }: Request): { opened: boolean } {
  const button = only(findPressable(document, IMAGE_BUTTON, SHOWN))
  if (!selectImageMarker({ marker }).selected || !button) return { opened: false }
  marks.__vyrNeteaseImage = { marker, confirmed: false }
  button.click()
  return { opened: true }
}

export function offerUploadInput(offer: NeteaseCommands['imageUpload']['input']): PickerAnswer {
  const dialog = only(openDialogs())
  if (!dialog || marks.__vyrNeteaseImage?.marker !== offer.marker) return { inputReady: false }
  const inputs = declaredImageInputs(dialog)
  // A picture that is there already would be inserted along with ours.
  if (inputs.length < 2 && dialog.querySelector(PICTURE)) return { inputReady: false }
  const entries = labelled(findPressable(dialog, `${BUTTONS},label,a`, SHOWN), ...LOCAL_UPLOAD)
  return answerUploadOffer(offer, { inputs, entries })
}

/** Inserts the dialog's one uploaded picture in place of the marker, once. */
export function confirmImage({ marker }: Request): { confirmed: boolean } {
  const image = marks.__vyrNeteaseImage
  if (image?.marker !== marker) return { confirmed: false }
  if (image.confirmed) return { confirmed: true }
  const dialog = only(openDialogs())
  const picture = dialog && only(all<HTMLImageElement>(dialog, PICTURE))
  if (!picture || !isLoaded(picture) || !imageKey(picture)) return { confirmed: false }
  const buttons = findPressable(dialog, '.ne-modal-footer button', SHOWN)
  const confirm = only(buttons.filter((button) => CONFIRMATION.test(controlLabel(button))))
  if (!confirm || !selectInBody(marker)) return { confirmed: false }
  image.confirmed = true
  confirm.click()
  return { confirmed: true }
}

function openDialogs(): HTMLElement[] {
  return allVisible(document, '.ne-modal.picture-adder', SHOWN)
}

function selectInBody(marker: string): boolean {
  const editor = findEditor()
  return editor !== undefined && selectMarker(editor.body, marker)
}
