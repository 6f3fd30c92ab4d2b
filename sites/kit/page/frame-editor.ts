import { make } from './widgets.ts'

const LOOK = `body { min-height: 300px; margin: 12px 0; outline: 0; font: 15px/1.7 system-ui, sans-serif }
  img { max-width: 100% }`

/** An editor whose body is a frame's own. What a script merely writes into it is never saved. */
export class FrameEditor {
  readonly body: HTMLElement

  private saved: HTMLElement

  constructor(holder: HTMLElement, { html = '', bodyClass = 'view', style = '' }) {
    const frame = make('<iframe id="ueditor_0" style="width:100%;height:340px;border:0"></iframe>')
    holder.append(frame)
    const page = (frame as HTMLIFrameElement).contentDocument as Document
    page.head.append(make(`<style>${LOOK} ${style}</style>`))
    page.execCommand('defaultParagraphSeparator', false, 'p')
    this.body = Object.assign(page.body, {
      className: bodyClass,
      contentEditable: 'true',
      innerHTML: html || '<p><br></p>',
    })
    this.saved = this.copy()
    this.body.addEventListener('input', ({ isTrusted }) => {
      if (isTrusted) this.saved = this.copy()
    })
  }

  /** The saved markup, without what only decorates the editor. */
  html(decorations?: string): string {
    const copy = this.saved.cloneNode(true) as HTMLElement
    if (decorations)
      for (const decoration of copy.querySelectorAll(decorations)) decoration.remove()
    return copy.textContent.trim() || copy.querySelector('img') ? copy.innerHTML : ''
  }

  imageAddresses(): string[] {
    return [...this.saved.querySelectorAll('img')].map(({ src }) => src)
  }

  append(text: string): void {
    this.body.append(Object.assign(make('<p></p>'), { textContent: text }))
    this.saved = this.copy()
  }

  replaceSelection(node: Node): void {
    const range = this.selection()
    range.deleteContents()
    range.insertNode(node)
    range.collapse()
    this.saved = this.copy()
  }

  /** Behind the block with the caret, or in its place if that is empty. */
  insertBlocks(...blocks: Node[]): void {
    const { startContainer } = this.selection()
    const holdsCaret = (element: Element) => element.contains(startContainer)
    // The innermost paragraph: the browser may put all that is inserted into the one that was there.
    const block =
      [...this.body.querySelectorAll('p')].findLast(holdsCaret) ??
      [...this.body.children].find(holdsCaret)
    if (!block) this.body.append(...blocks)
    else if (block.textContent.trim() || block.querySelector('img')) block.after(...blocks)
    else block.replaceWith(...blocks)
    this.saved = this.copy()
  }

  private selection(): Range {
    const selection = this.body.ownerDocument.getSelection() as Selection
    if (selection.rangeCount === 0) selection.collapse(this.body, this.body.childNodes.length)
    return selection.getRangeAt(0)
  }

  private copy(): HTMLElement {
    return this.body.cloneNode(true) as HTMLElement
  }
}
