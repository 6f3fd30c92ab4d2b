import { editorData, hasVariant } from './editor-kit.ts'
import { make } from './widgets.ts'

/** A restored draft begins with a heading, which an editor keeps when its text is deleted. */
export function restoredBody(): string {
  const { body } = editorData().draft
  return body && `<h2>上次的小标题</h2><p>${body}</p>`
}

/** The variants "second-publish-button" and "too-frequent". */
export function addTroubles(publishButton: HTMLElement): void {
  if (hasVariant('second-publish-button')) publishButton.before(make('<button>发布</button>'))
  if (hasVariant('too-frequent')) showAlert('操作频繁，请稍后再试')
}

/** Unlike a toast, it stays. */
export function showAlert(text: string): void {
  document.body.append(make(`<div class="toast" role="alert">${text}</div>`))
}
