import { DraftEditor } from './draft-editor.tsx'
import { part } from './widgets.ts'

const SETTLE_MS = 100

/** An editor that takes only what comes from a keyboard, and draws over what scripts put in it. */
export function typedText(container: HTMLElement, text: string, placeholder: string): DraftEditor {
  const editor = new DraftEditor(container, text, { placeholder, stripPastedStyles: true })
  const listen = (type: string, listener: (event: Event) => unknown) =>
    container.addEventListener(type, listener, true)
  let typing = false
  let composing = false

  for (const type of ['paste', 'textInput']) {
    listen(type, (event) => event.isTrusted || event.stopPropagation())
  }
  // An editing command of a script raises a trusted "input", but no "beforeinput".
  listen('beforeinput', ({ isTrusted }) => {
    typing = isTrusted
    setTimeout(() => (typing = false))
  })
  listen('input', (event) => typing || event.stopPropagation())
  listen('compositionstart', () => (composing = true))
  listen('compositionend', () => (composing = false))

  function drawOverStrangers(): void {
    const shown = part(container, '[contenteditable]').textContent
    if (!composing && withoutLineFeeds(shown) !== withoutLineFeeds(editor.text)) editor.redraw()
  }

  let settling: number | undefined
  new MutationObserver(() => {
    clearTimeout(settling)
    settling = setTimeout(drawOverStrangers, SETTLE_MS)
  }).observe(container, { subtree: true, childList: true, characterData: true })
  return editor
}

function withoutLineFeeds(text: string): string {
  return text.replaceAll('\n', '')
}
