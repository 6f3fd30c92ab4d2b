import { EDITABLE } from '../../../page/editing.ts'
import { all, innermost } from '../../../page/elements.ts'
import { isHitAtCentre, scrollToCentre } from '../../../page/hit-test.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { isEnabled, labelIn, labelled } from '../../kit/page/controls.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'

const PRESSABLE = 'button,[role="button"],label,a'
const CAPTIONS = 'label,span,div,[role="radio"],[role="checkbox"]'
const SELECTED_CLASS = /^(?:is-)?(?:checked|active|selected)$/iu

export function isShown(element: Element | null | undefined): boolean {
  return isVisible(element, SHOWN)
}

export function allShown<Found extends Element = HTMLElement>(
  root: ParentNode,
  selector: string,
): Found[] {
  return allVisible<Found>(root, selector, SHOWN)
}

export function isUsable(element: Element): boolean {
  return isShown(element) && isEnabled(element)
}

export function shownText(element: HTMLElement): string {
  return element.innerText || element.textContent
}

export function labelOf(element: HTMLElement): string {
  const { ariaLabel, title, dataset } = element
  return canonicalText(ariaLabel || title || dataset.tooltip || labelIn(element))
}

/** The controls with one of these labels. Many are plain boxes that only look pressable. */
export function findLabelledControls(root: ParentNode, labels: readonly string[]): HTMLElement[] {
  const isPressable = (element: Element) =>
    element.closest(`${PRESSABLE},[tabindex]`) !== null ||
    getComputedStyle(element).cursor === 'pointer'
  return innermost(
    all(root, `${PRESSABLE},span,div`).filter(
      (element) => isUsable(element) && labels.includes(labelOf(element)) && isPressable(element),
    ),
  )
}

/** The form's captions that read exactly so. An article may well hold the same words. */
export function findCaptions(label: string): HTMLElement[] {
  return innermost(
    labelled(all(document, CAPTIONS), label).filter(
      (element) => isShown(element) && !element.closest(EDITABLE),
    ),
  )
}

export function hasSelectedClass(element: Element): boolean {
  return [...element.classList].some((name) => SELECTED_CLASS.test(name))
}

/** Clicks from within the page, but only what a person could have hit. */
export function safeClick(element: HTMLElement): boolean {
  scrollToCentre(element)
  if (!isHitAtCentre(element)) return false
  element.click()
  return true
}
