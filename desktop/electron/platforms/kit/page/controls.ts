import { all, only } from '../../../page/elements.ts'
import { scrollToCentre, uncoveredBox } from '../../../page/hit-test.ts'
import { canonicalText, shownText, shownTextReader, withoutIcons } from '../../../page/page-text.ts'
import { allVisible, CONCEALED, type VisibilityRule } from '../../../page/visibility.ts'
import type { PageClickTarget } from '../../../publishing/window/command-contract.ts'
import type { Refusal } from '../common-commands.ts'

export const BUTTONS = 'button,[role="button"]'

const CONTROLS = 'button,[role="button"],input[type="submit"]'

/** A control may hold a tip or an icon besides. Reading what whole sections show would take too long. */
const MAX_LABEL_SOURCE = 1000

export function controlLabel(control: Element): string {
  return canonicalText(
    control.localName === 'input' ? (control as HTMLInputElement).value : shownText(control),
  )
}

/** What a control says, or else what the icon in it is called. */
export function labelIn(control: Element): string {
  const { textContent } = control
  return textContent.length > MAX_LABEL_SOURCE ? textContent : shownText(control) || textContent
}

/**
 * What a guard calls a control: one of the labels if what shows, what isn't hidden from anybody, or all
 * its text is that. A click that slips past a guard can't be taken back.
 */
export function guardedLabel(control: Element, labels: readonly string[]): string {
  const forAll = shownTextReader((element) => element.matches(CONCEALED))(control)
  const others = [withoutIcons(control.textContent), forAll].map(canonicalText)
  return others.find((text) => labels.includes(text)) ?? controlLabel(control)
}

/** The control that a click or a form's submission comes from. */
export function controlOf(event: Event, otherControls?: string): Element | null {
  if (event.type === 'submit') return (event as SubmitEvent).submitter ?? null
  const controls = otherControls ? `${CONTROLS},${otherControls}` : CONTROLS
  return (event.target as Partial<Element> | null)?.closest?.(controls) ?? null
}

export function isEnabled(control: Element): boolean {
  return (
    !(control as HTMLButtonElement).disabled && control.getAttribute('aria-disabled') !== 'true'
  )
}

/** The controls with one of these labels that a person could press. Platforms differ in `visible`. */
export function findControls(
  scope: ParentNode,
  labels: readonly string[],
  visible: (element: Element) => boolean,
): HTMLElement[] {
  return all(scope, CONTROLS).filter(
    (control) => hasLabel(control, labels) && isEnabled(control) && visible(control),
  )
}

/** The matches that a person could press. */
export function findPressable(
  scope: ParentNode,
  selector: string,
  rule: VisibilityRule,
): HTMLElement[] {
  return allVisible(scope, selector, rule).filter(isEnabled)
}

/** Those whose whole text is one of the labels. */
export function labelled<Found extends Element>(
  elements: readonly Found[],
  ...labels: string[]
): Found[] {
  return elements.filter((element) => hasLabel(element, labels))
}

export function hasLabel(element: Element, labels: readonly string[]): boolean {
  return element.textContent.length <= MAX_LABEL_SOURCE && labels.includes(controlLabel(element))
}

/** Clicks the one candidate from within the page. Of several none is clicked. */
export function clickOnly(candidates: readonly HTMLElement[]): boolean {
  const control = only(candidates)
  control?.click()
  return control !== undefined
}

/** Scrolls the element into view and tells the host where to click; undefined when it is covered. */
export function clickTarget(
  element: Element,
  action: string,
  step?: string,
): PageClickTarget | undefined {
  scrollToCentre(element)
  const target = uncoveredBox(element)
  return target && { ready: true, hitTest: true, action, ...(step && { step }), target }
}

/** As `clickTarget`, with a refusal for an element that is covered. */
export function actionTarget(
  element: Element,
  action: string,
  step?: string,
): PageClickTarget | Refusal {
  return clickTarget(element, action, step) ?? { ready: false, reason: 'obscured' }
}
