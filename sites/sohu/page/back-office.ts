import { openEditor } from '../../kit/page/editor-kit.ts'
import { element } from '../../kit/page/page-kit.ts'
import { showEditor } from './editor.ts'
import { EDITOR_PATH } from './paths.ts'
import './back-office.css'

const view = element('main')

if (location.pathname === EDITOR_PATH) openEditor(() => showEditor(view))

// The list opens the editor without asking the server, which may not hand it out.
document.querySelector('.publish-btn')?.addEventListener('click', () => {
  history.pushState(null, '', `${EDITOR_PATH}?contentStatus=1`)
  view.replaceChildren()
  openEditor(() => showEditor(view))
})
