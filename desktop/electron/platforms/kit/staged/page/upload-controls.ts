/** The controls of image pickers, which are often plain elements that only look clickable. */
import { innermost } from '../../../../page/elements.ts'
import { canonicalText } from '../../../../page/page-text.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { findPressable, labelIn } from '../../page/controls.ts'
import { isLoaded, sourceOf } from '../../page/images.ts'
import { SHOWN } from '../../page/page-basics.ts'
import type { ImageAnswer } from '../staged-commands.ts'
import { wholeBox } from './publish-controls.ts'
import { pathKey } from './upload-areas.ts'

const CONTROLS = 'button,[role=button],[role=tab],a,label'
const IMAGE_BUTTON = /^(?:插入|添加|上传)?图片$/u

export function namedEntries(root: ParentNode, name: RegExp): HTMLElement[] {
  const entries = findPressable(root, `${CONTROLS},span,div`, SHOWN).filter(
    (entry) =>
      name.test(uploadLabel(entry)) &&
      (entry.closest(`${CONTROLS},[tabindex]`) || getComputedStyle(entry).cursor === 'pointer'),
  )
  return innermost(entries)
}

/** The buttons that say that they insert an image into the text. */
export function labelledImageButtons(coverAreas: readonly Element[]): HTMLElement[] {
  return findPressable(document, 'button,[role=button],[data-tooltip],[title]', SHOWN).filter(
    (button) =>
      IMAGE_BUTTON.test(uploadLabel(button)) && !coverAreas.some((area) => area.contains(button)),
  )
}

/** The part of an answer that asks the window for a real click; undefined for a covered control. */
export function nativeTarget(
  control: Element,
): Pick<ImageAnswer, 'hitTest' | 'target'> | undefined {
  const target = wholeBox(control)
  return target && { hitTest: true, target }
}

export function previewsIn(picker: Element): HTMLImageElement[] {
  return allVisible<HTMLImageElement>(picker, 'img', SHOWN).filter(
    (image) =>
      isLoaded(image) && (pathKey(image) || /^(?:blob:|data:image\/)/u.test(sourceOf(image))),
  )
}

function uploadLabel(entry: HTMLElement): string {
  return canonicalText(entry.ariaLabel || entry.title || entry.dataset.tooltip || labelIn(entry))
}
