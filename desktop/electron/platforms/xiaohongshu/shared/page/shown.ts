/** Whether a person could see or use an element. The platform puts things away by their ancestors. */
import { selfAndAncestors } from '../../../../page/elements.ts'

export interface ShownRule {
  /** The platform's own `in-hidden` mark hides. Default: true. */
  inHidden?: boolean
  /** `visibility: collapse` hides. Default: true. */
  collapse?: boolean
  /** The element needs a width and a height. Default: true. */
  box?: boolean
}

const CONCEALED = '[hidden],[inert],[aria-hidden="true"]'
const DISABLED = '[disabled],[inert],[aria-disabled="true"],.disabled,.is-disabled'

/** An element outside the viewport counts as shown. */
export function shown(
  element: Element | null | undefined,
  { inHidden = true, collapse = true, box = true }: ShownRule = {},
): boolean {
  if (!element?.isConnected || element.ownerDocument !== document) return false
  if (element.closest(inHidden ? `${CONCEALED},[in-hidden="true"]` : CONCEALED)) return false
  if (selfAndAncestors(element).some((styled) => isStyledAway(styled, collapse))) return false
  if (!box) return true
  const { width, height } = element.getBoundingClientRect()
  return [width, height].every((side) => Number.isFinite(side) && side > 0)
}

/** The shown matches below a root, in document order. */
export function allShown<Found extends Element = HTMLElement>(
  root: ParentNode,
  selector: string,
  rule?: ShownRule,
): Found[] {
  return [...root.querySelectorAll<Found>(selector)].filter((found) => shown(found, rule))
}

/** By the element's own computed style alone. */
export function isStyledAway(element: Element, collapse = true): boolean {
  const { display, visibility, opacity } = getComputedStyle(element)
  return (
    display === 'none' ||
    opacity === '0' ||
    visibility === 'hidden' ||
    (collapse && visibility === 'collapse')
  )
}

/** `alsoDisabled` is a selector for a widget's own way to say so. */
export function enabled(element: Element, alsoDisabled?: string): boolean {
  if (element.closest(alsoDisabled ? `${DISABLED},${alsoDisabled}` : DISABLED)) return false
  return selfAndAncestors(element).every(
    (part) =>
      !(part as HTMLButtonElement).disabled && getComputedStyle(part).pointerEvents !== 'none',
  )
}
