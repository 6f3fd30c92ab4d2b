/** The platform's own controls and notices. Nothing that the article quotes ever counts as one. */
import { EDITABLE } from '../../../page/editing.ts'
import { canonicalText, shownText } from '../../../page/page-text.ts'
import { allVisible, CONCEALED, HOST_NOTICES, isVisible } from '../../../page/visibility.ts'
import { isEnabled } from '../../kit/page/controls.ts'

export const ARTICLE_SCOPE = `#editor,.ql-editor,${EDITABLE},article,[itemprop="articleBody"]`

const OF_PLATFORM = {
  outside: `${ARTICLE_SCOPE},${CONCEALED},${HOST_NOTICES}`,
  opacity: true,
  inherited: true,
}

export function platformVisible(element: Element): boolean {
  return isVisible(element, OF_PLATFORM)
}

export function shown<Found extends Element = HTMLElement>(
  root: ParentNode,
  selector: string,
): Found[] {
  return allVisible<Found>(root, selector, OF_PLATFORM)
}

export function platformText(element: HTMLElement): string {
  return canonicalText(shownText(element) || element.textContent)
}

/** The shown matches whose whole text is one of the labels. */
export function findLabelled(
  root: ParentNode,
  selector: string,
  ...labels: string[]
): HTMLElement[] {
  return shown(root, selector).filter((element) => labels.includes(platformText(element)))
}

/** The text that stands directly in an element. */
export function ownText(element: Element): string {
  const texts = [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE)
  return canonicalText(texts.map((node) => node.textContent).join(''))
}

/** Most controls are no buttons, and are switched off by a class. */
export function isUsable(control: Element): boolean {
  return isEnabled(control) && !control.matches('.disable-button,.disabled')
}

/** The platform tags its main controls for its own statistics. */
export function isTagged(control: Element, code: string): boolean {
  try {
    const tag = JSON.parse(control.getAttribute('report-attr') ?? '') as { code?: unknown } | null
    return tag?.code === code
  } catch {
    return false
  }
}
