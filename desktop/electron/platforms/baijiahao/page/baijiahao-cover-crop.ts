/** The dialog in which the body's first image is cropped for the cover. */
import type { Editor } from '../../../page/editing.ts'
import { all, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { sameList } from '../../kit/lists.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import { findEditor, imageKeysIn } from '../../kit/staged/page/staged-draft.ts'
import { namedEntries, nativeTarget } from '../../kit/staged/page/upload-controls.ts'
import { unconfirmed } from '../../kit/staged/page/upload-picker.ts'
import type { Upload } from '../../kit/staged/page/upload-record.ts'
import type { ImageAnswer } from '../../kit/staged/staged-commands.ts'
import { BAIJIAHAO_DRAFT, firstFields } from './baijiahao-fields.ts'

const PANEL = '[role="tabpanel"][id$="-panel-local_main"].cheetah-tabs-tabpane-active'
const CONFIRM_ONE = /^(?:确定|确认)[(（]1[)）]$/u
const TOAST_WRAPPER = '.cheetah-message .cheetah-message-notice-wrapper'
const TOASTS = `${TOAST_WRAPPER} .cheetah-message-notice-content .cheetah-message-custom-content.cheetah-message-error`
const STILL_CROPPING = '封面裁剪处理中，请稍后再点击“确定”'

/** Answers what confirms the crop, unless the body doesn't hold exactly these images. */
export function beginCoverCrop(editor: Editor, keys: readonly string[]): Upload['confirmChoice'] {
  const holdsImages = ({ body }: Editor) =>
    keys.length > 0 && keys.every(Boolean) && sameList(imageKeysIn(body, BAIJIAHAO_DRAFT), keys)
  if (!holdsImages(editor)) return undefined
  const texts = textsOf(editor)
  let confirmation: CropConfirmation | undefined

  return (dialog) => {
    const present = findEditor(BAIJIAHAO_DRAFT)
    if (!present || !holdsImages(present)) return { confirmed: false, failed: true }
    const isSameEditor = present.title === editor.title && present.body === editor.body
    if (!isSameEditor || !sameList(textsOf(present), texts)) {
      return failure('body-cover-snapshot-changed')
    }
    const panel = only(allVisible(dialog, PANEL, SHOWN))
    if (!panel) return unconfirmed('body-cover-panel')
    const lacking = whatPanelLacks(panel, keys)
    if (lacking) return unconfirmed(lacking)
    const button = only(namedEntries(panel, CONFIRM_ONE))
    if (!button) return { confirmed: false }
    confirmation ??= new CropConfirmation([dialog, panel], button)
    return confirmation.advance([dialog, panel], button)
  }
}

/** The platform may refuse the first click because it is still cropping. Then there is one more. */
class CropConfirmation {
  private readonly surroundings: readonly Element[]
  private readonly button: HTMLElement
  private attempts = 0
  /** Set when the latest attempt's click arrives. */
  private toastsAtClick: Set<Element> | undefined
  private refused = false
  private failure: string | undefined

  constructor(surroundings: readonly Element[], button: HTMLElement) {
    this.surroundings = surroundings
    this.button = button
  }

  advance(surroundings: readonly Element[], button: HTMLElement): ImageAnswer {
    const isSame = surroundings.every((element, index) => element === this.surroundings[index])
    if (!isSame || button !== this.button) this.failure ??= 'body-cover-context-changed'
    this.failure ??= this.readToasts()
    if (this.failure) return failure(this.failure)
    const isDue = this.attempts === 0 || (this.refused && shownToasts().length === 0)
    return isDue ? this.attempt() : { confirmed: false }
  }

  /** Answers the failure that the latest click has brought up, if any. */
  private readToasts(): string | undefined {
    const { toastsAtClick } = this
    if (!toastsAtClick) return undefined
    const [fresh, another] = shownToasts().filter((toast) => !toastsAtClick.has(toast))
    if (!fresh) return undefined
    if (another || canonicalText(fresh.innerText) !== STILL_CROPPING) {
      return 'body-cover-confirmation-error'
    }
    this.refused = true
    return this.attempts > 1 ? 'body-cover-crop-pending' : undefined
  }

  private attempt(): ImageAnswer {
    const target = nativeTarget(this.button)
    if (!target) return { confirmed: false }
    this.attempts += 1
    this.toastsAtClick = undefined
    this.refused = false
    const onClick = ({ isTrusted }: Event) => {
      if (!isTrusted) return
      this.toastsAtClick = new Set(all(document, TOASTS))
      this.button.removeEventListener('click', onClick, true)
    }
    this.button.addEventListener('click', onClick, true)
    return { confirmed: false, ...target, ...(this.attempts > 1 && { retried: true }) }
  }
}

/** The panel must list the body's images, and have the first of them chosen and ready to crop. */
function whatPanelLacks(panel: HTMLElement, keys: readonly string[]): string | undefined {
  const list = only(parts(panel, 'div', 'imglist'))
  if (!list) return 'body-cover-list'
  const tiles = parts(list, 'div', 'imgWrapper')
  const listed = tiles.map((tile) => imageKeysIn(tile, BAIJIAHAO_DRAFT)[0] ?? '')
  if (!sameList(listed, keys)) return 'body-cover-images'
  if (only(tiles.filter((tile) => isPart(tile, 'selectedItem'))) !== tiles[0]) {
    return 'body-cover-selection'
  }
  const frames = parts(panel, 'div', 'coverWrap')
  const preview = only(frames.flatMap((frame) => allVisible<HTMLImageElement>(frame, 'img', SHOWN)))
  const canvas = only(parts<HTMLCanvasElement>(panel, 'canvas', 'imgCanvas'))
  const isReady =
    preview?.naturalWidth &&
    BAIJIAHAO_DRAFT.imageKey(preview) === keys[0] &&
    canvas?.width &&
    canvas.height
  return isReady ? undefined : 'body-cover-preview'
}

function parts<Part extends HTMLElement>(root: Element, tag: string, name: string): Part[] {
  return allVisible<Part>(root, tag, SHOWN).filter((element) => isPart(element, name))
}

/** The middle of these class names changes with every build of the platform. */
function isPart({ classList }: Element, name: string): boolean {
  return [...classList].some((item) => /^FeEditorApp-\w+-/u.test(item) && item.endsWith(`-${name}`))
}

function shownToasts(): HTMLElement[] {
  const fields = firstFields()
  return allVisible(document, TOASTS, SHOWN).filter(
    (toast) =>
      isVisible(toast.closest(TOAST_WRAPPER), SHOWN) &&
      !fields.some((field) => field.contains(toast)),
  )
}

function textsOf({ title, body }: Editor): string[] {
  return [title, body].map((field) => canonicalText(BAIJIAHAO_DRAFT.textOf(field)))
}

function failure(reason: string): ImageAnswer {
  return { confirmed: false, failed: true, reason }
}
