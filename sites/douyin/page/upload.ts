import { editorData, hasVariant, openEditor } from '../../kit/page/editor-kit.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { make, onFilesChosen, openDialog, part } from '../../kit/page/widgets.ts'
import { showForm } from './form.ts'
import type { WorkKind } from './work-contract.ts'
import './creator.css'

const ENTRIES: Record<WorkKind, { tab: string; button: string; input: string }> = {
  video: {
    tab: '发布视频',
    button: '上传视频',
    input: '<input type="file" class="upload-btn-input" accept="video/mp4,video/webm" hidden>',
  },
  image: {
    tab: '发布图文',
    button: '上传图文',
    input: '<input type="file" multiple accept="image/png,image/jpeg,image/webp" hidden>',
  },
}

const GUIDE = `<div class="semi-popover floating">
  <p>图文也能添加音乐了</p><button class="primary" data-cancel>我知道了</button>
</div>`

/** Only the input of the active tab exists. */
function showEntry(kind: WorkKind): void {
  const { button, input } = ENTRIES[kind]
  const entry = make(`<div>
    <div class="tabs" role="tablist"></div>
    <div class="container-drag-x upload">
      <p class="muted">把文件拖到这里，或者</p><button class="primary">${button}</button>
      ${input.repeat(hasVariant('two-file-inputs') ? 2 : 1)}
    </div>
  </div>`)
  for (const other of ['video', 'image'] as const) {
    const tab = make(
      `<div role="tab" aria-selected="${other === kind}">${ENTRIES[other].tab}</div>`,
    )
    tab.addEventListener('click', () => showEntry(other))
    part(entry, '.tabs').append(tab)
  }
  const chooser = part<HTMLInputElement>(entry, 'input')
  onTrusted(part(entry, '.upload'), 'click', () => chooser.click())
  onFilesChosen(chooser, (files) => showForm(kind, files))
  element('main').replaceChildren(entry)
}

openEditor(() => {
  const kind = new URLSearchParams(location.search).get('default-tab') === '3' ? 'image' : 'video'
  const { title, fields } = editorData().draft
  if (title || fields) showForm((fields?.kind as WorkKind | undefined) ?? kind, [])
  else showEntry(kind)
  if (hasVariant('guide-popover')) openDialog(GUIDE)
})
