/** What is left in an editor, and how it comes back into the next one. */
import { EDITOR_PATHS, type EditorData, type SentWriting } from '../editor-contract.ts'
import { element, pageData } from './page-kit.ts'
import { openDialog, part } from './widgets.ts'

const SAVED_EVERY_MS = 200
const RETURNS_LATE_MS = 700

let saving: number | undefined

/** Has the platform save what this editor holds, wherever it brings that back. */
export function saveWhileWriting(read: () => SentWriting): void {
  if (!(pageData() as EditorData).returnsDraft) return
  let saved = JSON.stringify(read())
  clearInterval(saving)
  saving = setInterval(() => {
    const held = JSON.stringify(read())
    if (held === saved) return
    saved = held
    navigator.sendBeacon(EDITOR_PATHS.left, held)
  }, SAVED_EVERY_MS)
}

/** Called once the editor shows. What was left then takes the place of all that it holds. */
export function returnDraft(render: () => void): void {
  const { left, returnsDraft, ...data } = pageData() as EditorData
  if (!left || returnsDraft === 'at-once') return
  const restore = () => {
    element('#page-data').textContent = JSON.stringify({ ...data, returnsDraft, draft: left })
    const view = element('main')
    // What stands behind the editor must not be found in place of its own parts.
    const others = [...document.querySelectorAll('main ~ :not(script)')]
    for (const other of others) other.remove()
    view.replaceChildren()
    render()
    if (!view.hasChildNodes()) view.remove()
    document.body.append(...others)
  }
  if (returnsDraft === 'late') {
    setTimeout(restore, RETURNS_LATE_MS)
    return
  }
  const question = openDialog(
    `<div role="dialog">
      <h2>提示</h2><p>是否恢复上次未保存的内容？</p>
      <footer><button data-cancel>不恢复</button><button class="primary">恢复</button></footer>
    </div>`,
    () => navigator.sendBeacon(EDITOR_PATHS.left, 'null'),
  )
  part(question, '.primary').addEventListener('click', () => {
    question.remove()
    restore()
  })
}

/** For an editor that reads no HTML. */
export function textOf(html: string): string {
  return parse(html).innerText
}

export function imagesIn(html: string): string[] {
  return [...parse(html).querySelectorAll('img')].map(({ src }) => src)
}

function parse(html: string): HTMLElement {
  return new DOMParser().parseFromString(html, 'text/html').body
}
