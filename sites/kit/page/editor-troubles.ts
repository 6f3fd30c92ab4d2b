import { editorData, hasVariant } from './editor-kit.ts'
import { make } from './widgets.ts'

const STALL_MS = 2100

/** A restored draft begins with a heading, which an editor keeps when its text is deleted. */
export function restoredBody(): string {
  const { body } = editorData().draft
  if (body.startsWith('<')) return body
  return body && `<h2>上次的小标题</h2><p>${body}</p>`
}

/** The variants "second-publish-button" and "too-long". */
export function addTroubles(publishButton: HTMLElement): void {
  if (hasVariant('second-publish-button')) publishButton.before(make('<button>发布</button>'))
  if (!hasVariant('too-long')) return
  publishButton.setAttribute('disabled', '')
  showAlert('正文超出字数限制')
}

/** Unlike a toast, it stays. */
export function showAlert(text: string): void {
  document.body.append(make(`<div class="toast" role="alert">${text}</div>`))
}

/** The variant "busy-page": when the pointer first comes to a control, the page is busy for a while. */
export function stallsBefore(control: HTMLElement): void {
  if (!hasVariant('busy-page')) return
  const stall = () => {
    const end = performance.now() + STALL_MS
    while (performance.now() < end);
  }
  control.addEventListener('mousemove', stall, { once: true })
}
