export type Span = readonly [start: number, end: number]

/** The editable Markdown. Only edits reach its text: markup that a script sets doesn't. */
export class MarkdownSource {
  private markdown = ''
  private lastSelection: Span = [0, 0]
  private readonly view: HTMLElement
  private readonly changed: (markdown: string) => void

  constructor(view: HTMLElement, markdown: string, changed: (markdown: string) => void) {
    this.view = view
    this.changed = changed
    this.show(markdown)
    document.addEventListener('selectionchange', () => this.selection())
    view.addEventListener('input', ({ isTrusted }) => {
      if (!isTrusted) return
      this.markdown = view.textContent.replace(/\n$/u, '')
      changed(this.markdown)
    })
    view.addEventListener('beforeinput', (event) => {
      if (!['insertParagraph', 'insertLineBreak'].includes(event.inputType)) return
      event.preventDefault()
      this.replace(this.selection(), '\n')
    })
    view.addEventListener('paste', (event) => {
      event.preventDefault()
      this.replace(this.selection(), event.clipboardData?.getData('text/plain') ?? '')
    })
  }

  get text(): string {
    return this.markdown
  }

  /** What is selected, or was when the cursor last stood here. */
  selection(): Span {
    const selection = getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    if (range && this.view.contains(range.commonAncestorContainer)) {
      const before = new Range()
      before.setStart(this.view, 0)
      before.setEnd(range.startContainer, range.startOffset)
      const start = Math.min(before.toString().length, this.markdown.length)
      this.lastSelection = [start, start + range.toString().length]
    }
    return this.lastSelection
  }

  replace([start, end]: Span, text: string): void {
    this.show(this.markdown.slice(0, start) + text + this.markdown.slice(end))
    getSelection()?.collapse(this.view.firstChild, start + text.length)
  }

  private show(markdown: string): void {
    this.markdown = markdown
    // Without a line feed of its own, the cursor can't stand on an empty last line.
    this.view.textContent = `${markdown}\n`
    this.changed(markdown)
  }
}
