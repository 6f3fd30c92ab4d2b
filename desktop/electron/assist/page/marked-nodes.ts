/** Finds the elements that the assistance has marked, in the top document and in its frames. */
import { all, readableDocument } from '../../page/elements.ts'
import { boxOf, type Box } from '../../page/hit-test.ts'

export const NODE_NUMBER = 'data-vyr-ai-idx'
export const SUBMIT_CLICKED = 'data-vyr-ai-submit-clicked'

export function findNode(nodeId: number | undefined): HTMLElement | undefined {
  return findMarked(NODE_NUMBER, String(Number(nodeId)))
}

export function findMarked(attribute: string, value: string): HTMLElement | undefined {
  return readableDocuments().flatMap((root) => all(root, `[${attribute}="${value}"]`))[0]
}

export function removeMarks(attribute: string): void {
  for (const root of readableDocuments()) {
    for (const marked of all(root, `[${attribute}]`)) marked.removeAttribute(attribute)
  }
}

/** The frame that an element lies in, unless that is the top document. */
export function frameAround(element: Element): Element | undefined {
  const { ownerDocument } = element
  if (ownerDocument === document) return undefined
  return ownerDocument.defaultView?.frameElement ?? undefined
}

/** In the viewport of the top document. */
export function topBoxOf(element: Element): Box {
  const box = boxOf(element)
  const frame = frameAround(element)
  if (!frame) return box
  const { x, y } = boxOf(frame)
  return { ...box, x: box.x + x + frame.clientLeft, y: box.y + y + frame.clientTop }
}

export function isFrame(element: Element): element is HTMLIFrameElement {
  return element.localName === 'iframe'
}

/** Where a field's text stands: in itself, or in the body of its frame if that can be read. */
export function contentOf(field: HTMLElement): HTMLElement | undefined {
  return isFrame(field) ? (readableDocument(field)?.body ?? undefined) : field
}

/** Rich text that can be written in, directly or as the body of a frame. */
export function isEditable(element: HTMLElement): boolean {
  const content = contentOf(element)
  return content?.isContentEditable || content?.getAttribute('contenteditable') === 'true'
}

export function shownText(element: HTMLElement): string {
  // Elements of a drawing have no rendered text.
  return (element.innerText || element.textContent).trim()
}

/** All the words that tell what a click on it does. What a field holds tells nothing. */
export function labelsOf(element: HTMLElement): string[] {
  if (isEditable(element)) return []
  const isInputButton = element.matches('input:is([type="submit"], [type="button"])')
  const words = isInputButton ? (element as HTMLInputElement).value : shownText(element)
  return [words, element.getAttribute('aria-label') ?? '', element.getAttribute('title') ?? '']
}

export function readableDocuments(): Document[] {
  const frames = all<HTMLIFrameElement>(document, 'iframe')
  return [document, ...frames.flatMap((frame) => readableDocument(frame) ?? [])]
}
