import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { make, onFileChosen, openDialog, part, showLate } from '../../kit/page/widgets.ts'

const SMALLEST_COVER = { width: 450, height: 300 }
const TILES_LOAD_MS = 300

const LOCAL_ENTRY = `<label class="upload">点击选择文件<input type="file" accept="image/jpeg,image/png,image/gif" hidden></label>`
const BUTTONS = `<div class="bottom-buttons">
  <p class="button" data-cancel>取消</p><p class="button positive-button disable-button">确定</p>
</div>`
const COUNTER = `<div class="pagination-wrapper muted">
  <span class="success-number">最多可选择1张封面图，已选择<i>0</i>张</span>
</div>`

export function openBodyPanel(insert: (address: string) => void): void {
  const panel = openDialog(`<div class="win-mask"><div class="main">
    <div class="dialog-title"><h3 class="selected">本地上传</h3><h3>素材库</h3></div>
    <div class="local-upload">${LOCAL_ENTRY}<div class="previews"></div>${BUTTONS}</div>
  </div></div>`)
  const offer = confirms(panel, panel, insert)
  onFileChosen(part(panel, 'input'), async (file) => {
    const previews = part(panel, '.previews')
    if (hasVariant('setup-required')) return previews.before(make('<p>请完善入驻信息再上传</p>'))
    const preview = await upload(file, previews)
    if (preview) offer(preview.src)
  })
}

/** It holds all its boards at once, and opens on the upload. */
export function openCoverDialog(bodyImages: string[], choose: (address: string) => void): void {
  const dialog = make(`<div class="select-dialog"><div class="win-mask"><div class="main">
    <div class="dialog-title"><h3>正文图片</h3><h3 class="selected">本地上传</h3><h3>素材库</h3></div>
    <p class="cover-tip muted">封面图片尺寸应大于450*300，支持jpg、jpeg、png格式</p>
    <div class="board" hidden><div class="content-images previews"></div>${COUNTER}${BUTTONS}</div>
    <div class="board">
      <div class="upload-area">${LOCAL_ENTRY}<div class="previews"></div></div>${COUNTER}${BUTTONS}
    </div>
    <div class="board" hidden><p class="content-empty">暂无素材</p></div>
  </div></div></div>`)
  const tabs = [...dialog.querySelectorAll('h3')]
  const boards = [...dialog.querySelectorAll<HTMLElement>('.board')]
  for (const [chosen, tab] of tabs.entries()) {
    tab.addEventListener('click', () => {
      for (const other of tabs) other.classList.toggle('selected', other === tab)
      for (const [index, board] of boards.entries()) board.hidden = index !== chosen
    })
  }
  for (const cancel of dialog.querySelectorAll('[data-cancel]')) {
    cancel.addEventListener('click', () => dialog.remove())
  }

  const [fromBody, local] = boards as [HTMLElement, HTMLElement]
  showTiles(part(fromBody, '.content-images'), bodyImages, confirms(dialog, fromBody, choose))
  const offer = confirms(dialog, local, choose)
  onFileChosen(part(local, 'input'), async (file) => {
    const preview = await upload(file, part(local, '.previews'))
    if (preview && fitsAsCover(preview)) offer(preview.src)
    else preview?.after(make('<span class="error-bar">尺寸过小</span>'))
  })
  showLate(dialog)
}

/** The older editor's cover: a group whose dialog takes nothing but a file. */
export function olderCoverGroup(choose: (address: string) => void): HTMLElement {
  const group = make('<fieldset><legend>封面</legend><button>上传封面</button></fieldset>')
  part(group, 'button').addEventListener('click', () => {
    const panel = openDialog(`<div role="dialog">
      <h2>上传封面</h2>${LOCAL_ENTRY}<div class="previews"></div>${BUTTONS}
    </div>`)
    const offer = confirms(panel, panel, (address) => {
      group.append(make(`<img src="${address}" width="150">`))
      choose(address)
    })
    onFileChosen(part(panel, 'input'), async (file) => {
      const preview = await upload(file, part(panel, '.previews'))
      if (preview) offer(preview.src)
    })
  })
  return group
}

function showTiles(holder: HTMLElement, addresses: string[], offer: (address: string) => void) {
  const tiles = addresses.map((address) => {
    const tile = make(`<div class="img-wrapper">
      <div class="image-wrapper"><img class="lazy-image" src="${address}"></div>
    </div>`)
    const picture = part<HTMLImageElement>(tile, 'img')
    picture.addEventListener('load', () => tile.classList.toggle('unfit', !fitsAsCover(picture)))
    tile.addEventListener('click', () => {
      if (!fitsAsCover(picture)) return
      holder.querySelector('.selected-mask')?.remove()
      tile.append(make('<div class="selected-mask"></div>'))
      offer(address)
    })
    return tile
  })
  const empty = make('<p class="content-empty">暂无图片</p>')
  holder.append(make('<p class="contet-loading">加载中</p>'))
  setTimeout(() => holder.replaceChildren(...(tiles.length > 0 ? tiles : [empty])), TILES_LOAD_MS)
}

/** Answers how an image is offered to the board's "确定", which hands it over and closes the panel. */
function confirms(panel: HTMLElement, board: HTMLElement, take: (address: string) => void) {
  const button = part(board, '.positive-button')
  let offered = ''
  // The editor keeps its selection.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', () => {
    if (!offered) return
    panel.remove()
    take(offered)
  })
  return (address: string) => {
    offered = address
    button.classList.remove('disable-button')
    board.querySelector('.success-number i')?.replaceChildren('1')
  }
}

/** Answers the preview once it shows, or undefined if the file wasn't taken. */
async function upload(file: File, previews: HTMLElement): Promise<HTMLImageElement | undefined> {
  const tile = make('<div class="img-wrapper uploading">上传中</div>')
  previews.replaceChildren(tile)
  const address = await uploadImage(file)
  const preview = Object.assign(new Image(), { className: 'upload-item' })
  if (address) await Object.assign(preview, { src: address }).decode()
  tile.classList.remove('uploading')
  tile.replaceChildren(address ? preview : make('<span class="error-bar">上传失败</span>'))
  return address ? preview : undefined
}

function fitsAsCover({ naturalWidth, naturalHeight }: HTMLImageElement): boolean {
  return naturalWidth >= SMALLEST_COVER.width && naturalHeight >= SMALLEST_COVER.height
}
