import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { make, onFilesChosen, part, showLate } from '../../kit/page/widgets.ts'

const FILE_INPUT = '<input type="file" accept="image/*" multiple hidden>'

interface Entry {
  file: File
  state: 'uploading' | 'uploaded' | 'failed' | 'unsupported'
  address?: string
}

/** The dialog in which images are uploaded, to be inserted together. */
export function openImageLibrary(insert: (addresses: string[]) => void): void {
  const dialog = make(`<div role="dialog" class="Modal">
    <nav><b>上传图片</b><span>手机扫码上传</span></nav>
    <label class="upload"><span>本地图片上传</span>${FILE_INPUT}</label>
    ${hasVariant('two-file-inputs') ? FILE_INPUT : ''}
    <div class="previews"></div>
    <p><span class="summary muted"></span> <span class="retry" hidden>批量重新上传</span></p>
    <footer>
      <button class="cancel">取消</button><button class="primary" disabled>插入图片</button>
    </footer>
  </div>`)
  const entries: Entry[] = []
  const inState = (state: Entry['state']) => entries.filter((entry) => entry.state === state)

  function render(): void {
    const uploaded = inState('uploaded').length
    const failed = inState('failed').length
    const busy = inState('uploading').length > 0
    part(dialog, '.previews').replaceChildren(...entries.map(preview))
    const counts = [uploaded && `已上传 ${uploaded} 张图片`, failed && `${failed} 张上传失败`]
    part(dialog, '.summary').textContent = counts.filter(Boolean).join('，')
    part(dialog, '.retry').hidden = failed === 0
    part<HTMLButtonElement>(dialog, '.primary').disabled = busy || uploaded === 0
  }

  async function send(entry: Entry, leastMs: number): Promise<void> {
    entry.state = hasVariant('unsupported-format') ? 'unsupported' : 'uploading'
    render()
    if (entry.state === 'unsupported') return
    const shown = new Promise((resolve) => {
      setTimeout(resolve, leastMs)
    })
    entry.address = await uploadImage(entry.file)
    await shown
    entry.state = entry.address ? 'uploaded' : 'failed'
    render()
  }

  onFilesChosen(part(dialog, 'input'), (files) => {
    const added = files.map((file): Entry => ({ file, state: 'uploading' }))
    entries.push(...added)
    for (const entry of added) void send(entry, 100)
  })
  part(dialog, '.retry').addEventListener('click', () => {
    // A second try takes its time, as over a line that has just failed.
    for (const entry of inState('failed')) void send(entry, 2000)
  })
  part(dialog, '.cancel').addEventListener('click', () => dialog.remove())
  part(dialog, '.primary').addEventListener('click', () => {
    dialog.remove()
    insert(entries.flatMap(({ address }) => address ?? []))
  })
  showLate(dialog)
}

function preview({ state, address }: Entry): HTMLElement {
  if (state === 'uploaded') return make(`<img src="${address}">`)
  const texts = { uploading: '上传中', failed: '上传失败', unsupported: '格式不支持' }
  return make(`<div>${texts[state]}</div>`)
}
