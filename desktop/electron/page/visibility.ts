/** What a page has put away by attribute. */
export const CONCEALED = '[hidden], [aria-hidden="true"]'

/** The notice that the host shows in a window that it hands to the user. */
export const HANDOFF_NOTICE = '#vyr-publishing-error'

export const HOST_NOTICES = `${HANDOFF_NOTICE}, #vyr-publishing-verification`

/**
 * Sites hide things in different ways, and keep controls that work at no opacity: there is no one
 * rule. Every rule asks for a box and a style that is neither `display: none` nor hidden.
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
