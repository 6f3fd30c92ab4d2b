/** How things are found in Douyin's pages, whose class names end in hashes that change with each release. */
import { all } from '../../../page/elements.ts'
import { boxOf, scrollToCentre } from '../../../page/hit-test.ts'
import { CONCEALED, HANDOFF_NOTICE, isVisible } from '../../../page/visibility.ts'
import { allWordsOf, wordsOf } from '../../kit/page/page-basics.ts'
import type { TargetAnswer } from '../douyin-commands.ts'

export const MODAL = '.semi-modal-content,div.dy-creator-content-modal'
export const DIALOG = '[role="dialog"]'
export const SHEET_CONTENT = '.semi-sidesheet-content'
export const SIDE_SHEET = `${SHEET_CONTENT},.semi-sidesheet`
/** The menu and the page's header, whose entries have the names of the form's controls. */
export const PAGE_FRAME = 'nav,[role="navigation"],header'

const SHOWN = {
  outside: `${CONCEALED},${HANDOFF_NOTICE},#vyr-publishing-review-notice`,
  opacity: true,
  largerThan: 4,
}
/** No label is longer. Bringing the texts of all wrappers into form would take most of a search. */
const MAX_LABEL_SOURCE = 200

export interface Search {
  within?: ParentNode
  /** A selector that neither the element nor an ancestor may match. */
  outside?: string
  /** The whole text is one of these. */
  labels?: readonly string[]
  /** Something in the text. */
  saying?: RegExp
}

/** The visible matches in document order. */
export function find<Found extends HTMLElement = HTMLElement>(
  selector: string,
  { within = document, outside, labels, saying }: Search = {},
): Found[] {
  return all<Found>(within, selector).filter(
    (element) =>
      (!labels || hasLabel(element, labels)) &&
      (!saying || saying.test(allWordsOf(element))) &&
      !(outside && element.closest(outside)) &&
      isShown(element),
  )
}

export function isShown(element: Element | null | undefined): boolean {
  return isVisible(element, SHOWN)
}

/** A selector for the elements whose class attribute holds one of the parts. */
export function classWith(...parts: string[]): string {
  return parts.map((part) => `[class*="${part}"]`).join(',')
}

export function classOf(element: Element): string {
  return element.getAttribute('class') ?? ''
}

/** A tip or an icon's title in a control is no part of its label. */
export function hasLabel(element: Element, labels: readonly string[]): boolean {
  return (
    element.textContent.length <= MAX_LABEL_SOURCE &&
    (labels.includes(allWordsOf(element)) || labels.includes(wordsOf(element)))
  )
}

/** Scrolls to the control and tells the host where to click. */
export function actionTarget(control: Element, action: string, step = action): TargetAnswer {
  scrollToCentre(control)
  const target = boxOf(control)
  const hit = document.elementFromPoint(target.x + target.width / 2, target.y + target.height / 2)
  // Many labels let the pointer through to the control around them.
  const isReached = hit !== null && (control.contains(hit) || hit.contains(control))
  return isReached
    ? { ready: true, hitTest: true, action, step, target }
    : { ready: false, reason: 'obscured' }
}

export function targetOrMissing(control: Element | undefined, action: string): TargetAnswer {
  return control ? actionTarget(control, action) : { ready: false, reason: 'missing' }
}

/** As frameworks notice it. Unlike typing, it leaves the focus where it is. */
export function writeInput(field: HTMLElement, value: string): void {
  Reflect.set(Object.getPrototypeOf(field) as object, 'value', value, field)
  announceChange(field)
}

export function announceChange(field: Element): void {
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
}
