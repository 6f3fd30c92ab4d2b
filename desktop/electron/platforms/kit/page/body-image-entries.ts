/** For editors whose entry for the body's images stands among those for a cover and an avatar. */
import { all } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { labelIn } from './controls.ts'

const PICKER_MARK = 'data-vyr-image-picker'
const COVER_OR_AVATAR = '[class*="cover"],[id*="cover"],[aria-label*="封面"],[class*="avatar"]'

export function isForBody(element: Element): boolean {
  return element.closest(COVER_OR_AVATAR) === null
}

/** Many entries are icons, which only name themselves. */
export function entryLabel(control: HTMLElement): string {
  return canonicalText(control.ariaLabel || control.title || labelIn(control))
}

/** The host answers only a file chooser whose input lies in the marked element. */
export function markPickerScope(scope: Element): void {
  for (const marked of all(document, `[${PICKER_MARK}]`)) marked.removeAttribute(PICKER_MARK)
  scope.setAttribute(PICKER_MARK, 'body')
}
