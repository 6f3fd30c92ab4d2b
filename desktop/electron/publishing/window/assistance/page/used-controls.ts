/** Remembers which controls have had their turn, so that none of them can publish a second time. */
import { shownText } from '../../../../assist/page/marked-nodes.ts'
import { buildSelectorHint } from '../../../../assist/page/skeleton/selector-hint.ts'

export const CONTROLS = 'button,[role="button"],a,input'

/** The fixed command offered it; the assistance published with it; or clicked it for another end. */
type Use = 'offered' | 'submitted' | 'prepared'

interface UsedControl {
  control: Element
  use: Use
  looks: string
}

export function noteUse(element: Element, use: Use): void {
  const control = controlAround(element)
  if (!wasUsed(control, [use])) usedControls().push({ control, use, looks: looksOf(control) })
}

export function wasUsed(element: Element, uses: readonly Use[]): boolean {
  const control = controlAround(element)
  return usedControls().some((used) => uses.includes(used.use) && isSame(used, control))
}

/** A page may build its publish button anew while the first click is still under way. */
function isSame(used: UsedControl, control: Element): boolean {
  if (used.control === control) return true
  return used.use !== 'prepared' && !used.control.isConnected && used.looks === looksOf(control)
}

function controlAround(element: Element): Element {
  return element.closest(CONTROLS) ?? element
}

function looksOf(control: Element): string {
  const selector = buildSelectorHint(control, { quotesAttributes: true })
  return `${selector} ${shownText(control as HTMLElement)}`
}

/** The page's own scripts see nothing of this. */
function usedControls(): UsedControl[] {
  return ((document as { __vyrAiUsedControls?: UsedControl[] }).__vyrAiUsedControls ??= [])
}
