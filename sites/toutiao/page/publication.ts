import { hasVariant, publishesOnClick, type Publishing } from '../../kit/page/editor-kit.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { CLOSE_SIGN, openDialog, part } from '../../kit/page/widgets.ts'
import { footer, showNoAdNotice } from './controls.ts'

type Layer = () => HTMLElement

/** The editor's button leads through the preview and the notice; the last button of all publishes. */
export function addPublication(publishing: Publishing): void {
  const button = element('#publish')
  const preview: Layer = () => showPreview(publishing)
  const needsNotice = () => !hasVariant('no-advertising') && !publishing.read().fields?.advertise

  function layersAhead(): Layer[] {
    const notice = needsNotice() ? [showNoAdNotice] : []
    return hasVariant('notice-first') ? [...notice, preview] : [preview, ...notice]
  }

  function open([layer, ...later]: Layer[]): void {
    if (!layer) return
    const shown = layer()
    const confirm = part(shown, '.primary')
    if (later.length === 0) publishesOnClick(confirm, publishing)
    onTrusted(confirm, 'click', () => {
      // The preview stays beneath the notice.
      if (layer !== preview || later.length === 0) closeLayers()
      open(later)
    })
  }

  if (hasVariant('direct-publish')) {
    button.textContent = '发布'
    publishesOnClick(button, publishing)
  } else {
    onTrusted(button, 'click', () => open(layersAhead()))
  }
}

function showPreview(publishing: Publishing): HTMLElement {
  const { title, body } = publishing.read()
  const markup = `<div class="byte-drawer article-preview" role="dialog">${CLOSE_SIGN}
    <div class="phone"><h2></h2>${body}</div>${footer('确认发布', '返回编辑')}
  </div>`
  const drawer = openDialog(markup, closeLayers)
  part(drawer, 'h2').textContent = title
  element('main').hidden = hasVariant('notice-first')
  return drawer
}

function closeLayers(): void {
  for (const layer of document.querySelectorAll('.article-preview, .byte-modal-wrapper')) {
    layer.remove()
  }
  element('main').hidden = false
}
