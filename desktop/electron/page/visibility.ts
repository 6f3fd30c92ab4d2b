/** What a page has put away by attribute. */
export const CONCEALED = '[hidden], [aria-hidden="true"]'

/** The notice that the host shows in a window that it hands to the user. */
export const HANDOFF_NOTICE = '#vyr-publishing-error'

export const HOST_NOTICES = `${HANDOFF_NOTICE}, #vyr-publishing-verification`

/**
 * Sites hide things in different ways, and keep controls that work at no opacity: there is no one
 * rule. Every rule asks for a box that isn't folded away, and for a style that is neither
 * `display: none` nor hidden.
 */
export interface VisibilityRule {
  /** A selector that neither the element nor an ancestor may match. */
  outside?: string
  /** An opacity of 0 hides. */
  opacity?: boolean
  /** The style of every ancestor is tested like the element's own. */
  inherited?: boolean
  /** Width and height must both exceed this many pixels. */
  largerThan?: number
}

export function isVisible(element: Element | null | undefined, rule: VisibilityRule = {}): boolean {
  if (!element || (rule.outside && element.closest(rule.outside))) return false
  const { width, height } = element.getBoundingClientRect()
  if (Math.min(width, height) <= (rule.largerThan ?? 0)) return false
  let styled: Element | null = element
  while (styled) {
    const { display, visibility, opacity } = getComputedStyle(styled)
    if (display === 'none' || visibility === 'hidden') return false
    if (rule.opacity && opacity === '0') return false
    styled = rule.inherited ? styled.parentElement : null
  }
  return !isFoldedAway(element)
}

/** Panels that are closed often keep their words in a box of no height. */
export function isFolded(element: Element): boolean {
  const { offsetWidth, offsetHeight } = element as HTMLElement
  if (offsetWidth !== 0 && offsetHeight !== 0) return false
  const { display, overflow } = getComputedStyle(element)
  return overflow !== 'visible' && display !== 'inline' && display !== 'contents'
}

function isFoldedAway(element: Element): boolean {
  // What overflows the body overflows the window.
  const { body } = element.ownerDocument
  let panel = element.parentElement
  while (panel && panel !== body && !isFolded(panel)) panel = panel.parentElement
  if (!panel || panel === body) return false
  // A dialog that lies over the page may stand in a folded box, which doesn't hold it.
  let held = element as HTMLElement | null
  for (; held && held !== panel; held = held.parentElement) {
    const { position } = getComputedStyle(held)
    if (position === 'fixed') return false
    if (position === 'absolute' && !panel.contains(held.offsetParent)) return false
  }
  return true
}

/** The visible matches below a root, in document order. */
export function allVisible<Found extends Element = HTMLElement>(
  root: ParentNode,
  selector: string,
  rule?: VisibilityRule,
): Found[] {
  return [...root.querySelectorAll<Found>(selector)].filter((found) => isVisible(found, rule))
}
