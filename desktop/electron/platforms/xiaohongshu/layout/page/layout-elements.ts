import { all, only } from '../../../../page/elements.ts'
import { canonicalText } from '../../../../page/page-text.ts'
import { wordsOf } from '../../../kit/page/page-basics.ts'

/** The one match below a root. */
export function unique(root: Element | undefined, selector: string): HTMLElement | undefined {
  return root && only(all(root, selector))
}

/** The one match below a root, when it is that root's own child. */
export function uniqueChild(root: Element | undefined, selector: string): HTMLElement | undefined {
  const found = unique(root, selector)
  return found?.parentElement === root ? found : undefined
}

export function childrenMatching(parent: Element | undefined, selector: string): Element[] {
  return [...(parent?.children ?? [])].filter((child) => child.matches(selector))
}

export function reads(element: Element | undefined, label: string): boolean {
  return wordsOf(element) === label
}

export function isBlank(node: Node): boolean {
  return canonicalText(node.textContent) === ''
}
