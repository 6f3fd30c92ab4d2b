/** Writing into editors the way that they notice: markup set directly would show, but never be saved. */
import { only } from './elements.ts'
import { canonicalText } from './page-text.ts'
import { markerPlaces } from '../core/markers.ts'

export const EDITABLE = '[contenteditable="true"]'

export interface Editor {
  title: HTMLElement
  body: HTMLElement
}

export interface FieldCandidates {
  titles: HTMLElement[]
  bodies: HTMLElement[]
}

/** Title field and body, when each is there exactly once. */
export function editorOf({ titles, bodies }: FieldCandidates): Editor | undefined {
  const [title, body] = [only(titles), only(bodies)]
  return title && body && { title, body }
}

/** Holds neither a text nor an image. */
export function isBlank(field: HTMLElement): boolean {
  return !canonicalText(fieldText(field)) && !field.querySelector('img')
}

/** Writes an article into an empty editor that takes pasted markup. */
export function fillRichEditor(
  editor: Editor | undefined,
  { title, html }: { title: string; html: string },
): { filled: boolean } {
  if (!editor || !isBlank(editor.title) || !isBlank(editor.body)) return { filled: false }
  setFieldText(editor.title, title)
  if (pasteHtml(editor.body, html) === 'ignored') {
    editor.body.ownerDocument.execCommand('insertHTML', false, html)
  }
  return { filled: true }
}

export function isTextField(element: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return element.localName === 'input' || element.localName === 'textarea'
}

/** What a title field shows, whichever kind it is. */
export function fieldText(field: HTMLElement): string {
  return isTextField(field) ? field.value : field.innerText
}

export function selectContents(element: HTMLElement): void {
  element.focus()
  element.ownerDocument.getSelection()?.selectAllChildren(element)
}

export function setFieldText(field: HTMLElement, text: string): void {
  if (!isTextField(field)) {
    selectContents(field)
    field.ownerDocument.execCommand('insertText', false, text)
    return
  }
  field.focus()
  // Frameworks watch the element's own `value`; going past it makes them see a change.
  Reflect.set(Object.getPrototypeOf(field) as object, 'value', text, field)
  field.dispatchEvent(
    new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }),
  )
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

/** Whether the editor took the paste over. */
export function dispatchPaste(editor: HTMLElement, clipboardData: DataTransfer): boolean {
  return !editor.dispatchEvent(
    new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }),
  )
}

/** Pastes over the whole body. What to do when the editor ignores it differs by platform. */
export function pasteHtml(body: HTMLElement, html: string): 'handled' | 'ignored' {
  selectContents(body)
  const clipboard = new DataTransfer()
  clipboard.setData('text/html', html)
  clipboard.setData('text/plain', parseInert(html).textContent)
  return dispatchPaste(body, clipboard) ? 'handled' : 'ignored'
}

/** No script runs and no image loads. */
export function parseInert(html: string): DocumentFragment {
  const template = document.createElement('template')
  template.innerHTML = html
  return template.content
}

export function textNodesOf(root: Node): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)
  return nodes
}

/** Selects exactly the marker's characters, if it stands exactly once. */
export function selectMarker(body: HTMLElement, marker: string): boolean {
  const [place, another] = markerPlaces(textNodesOf(body), marker)
  if (!place || another) return false
  const { node, offset } = place
  body.focus()
  body.ownerDocument.getSelection()?.setBaseAndExtent(node, offset, node, offset + marker.length)
  return true
}
