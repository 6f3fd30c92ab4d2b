/** Finding, reading and waiting in a chat page. */
import { all } from '../../page/elements.ts'
import { CONCEALED, isVisible } from '../../page/visibility.ts'

export const CONTROLS = 'button,[role="button"]'

/** Selectors come from packs and from healing too: one that the page can't parse finds nothing. */
export function matchesOf(selector: string): HTMLElement[] {
  try {
    return all(document, selector)
  } catch {
    return []
  }
}

/** In the order of the selectors, each element once. */
export function queryAll(selectors: readonly string[]): HTMLElement[] {
  return [...new Set(selectors.flatMap(matchesOf))]
}

export function closestAny(
  element: Element | null | undefined,
  selectors: readonly string[],
): HTMLElement | undefined {
  for (const selector of selectors) {
    try {
      const found = element?.closest<HTMLElement>(selector)
      if (found) return found
    } catch {
      // The next selector may be one that the page can parse.
    }
  }
  return undefined
}

/** Can be read, even behind a dialog that has made it inert. */
export function isShown(element: Element | null | undefined): boolean {
  return isVisible(element, { outside: CONCEALED, inherited: true, opacity: true })
}

/** Can be seen and used. */
export function isPresent(element: Element | null | undefined, { opacity = true } = {}): boolean {
  return isVisible(element, { outside: `${CONCEALED}, [inert]`, inherited: true, opacity })
}

export function allShown(root: ParentNode, selector: string): HTMLElement[] {
  return all(root, selector).filter(isShown)
}

export function isEnabled(element: Element): boolean {
  return (
    !(element as HTMLButtonElement).disabled && element.getAttribute('aria-disabled') !== 'true'
  )
}

export function renderedText(element: HTMLElement): string {
  return (element.innerText || element.textContent || '').trim()
}

/** What a person reads on a control. */
export function captionOf(element: HTMLElement): string {
  return (
    element.innerText ||
    element.textContent ||
    element.getAttribute('aria-label') ||
    ''
  ).trim()
}

/** All the words of an element, shown or not. */
export function labelOf(element: Element): string {
  const words = [
    element.textContent,
    element.getAttribute('aria-label'),
    element.getAttribute('title'),
  ]
  return words.filter(Boolean).join(' ').trim()
}

/** For labels that must match as a whole: icons and hidden tips bring words of their own into them. */
export function matchLabel(element: HTMLElement, label: RegExp): RegExpExecArray | null {
  return label.exec(renderedText(element)) ?? label.exec(labelOf(element))
}

export function findLabelled(
  root: ParentNode | null | undefined,
  selector: string,
  label: RegExp,
): HTMLElement | undefined {
  return root
    ? all(root, selector).find((found) => matchLabel(found, label) && isShown(found))
    : undefined
}

export function wait(durationMs: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, durationMs))
}

/** Editors apply a change, or replace themselves, only on a following frame. */
export function twoFrames(): Promise<void> {
  return new Promise((resolve) =>
    requestAnimationFrame(() => requestAnimationFrame(() => resolve())),
  )
}

/** Copies made in it load no images and wake none of the page's own elements. */
export function inertDocument(): Document {
  return document.implementation.createHTMLDocument()
}
