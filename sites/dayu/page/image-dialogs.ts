import { uploadImage } from '../../kit/page/editor-kit.ts'
import { FILE_INPUT, make, onFileChosen, openDialog, part } from '../../kit/page/widgets.ts'

type UseImage = (address: string) => void

const FOOTER = `<footer>
  <button data-cancel>取消</button> <button class="primary" disabled>确认</button>
</footer>`

export function uploadMaterial(use: UseImage): void {
  const dialog = openDialog(`<div class="article-material-image-dialog floating">
    <h2>图片素材</h2><label class="upload">从电脑选择${FILE_INPUT}</label><div data-preview></div>${FOOTER}
  </div>`)
  onFileChosen(part(dialog, 'input'), (file) => upload(dialog, file, use))
}

/** Its file input lies outside the dialog, and only a click on the entry leads to it. */
export function uploadCover(use: UseImage): void {
  const dialog = openDialog(`<div role="dialog">
    <h2>封面</h2><button class="upload wide">本地上传</button><div data-preview></div>${FOOTER}
  </div>`)
  document.querySelector('body > input')?.remove()
  const input = document.body.appendChild(make(FILE_INPUT)) as HTMLInputElement
  onFileChosen(input, (file) => upload(dialog, file, use))
  part(dialog, '.upload').addEventListener('click', () => input.click())
}

export function chooseCoverFromBody(addresses: readonly string[], use: UseImage): void {
  const dialog = openDialog(`<div class="article-material-image-dialog floating">
    <h2>正文图片</h2>
    <div class="article-material-image_image-choose"></div>
    <footer><button data-cancel>取消</button> <button class="primary" disabled>下一步</button></footer>
  </div>`)
  const list = part(dialog, '.article-material-image_image-choose')
  const next = part<HTMLButtonElement>(dialog, '.primary')
  let chosen = ''
  for (const address of addresses) {
    const choice = list.appendChild(make(`<div><img src="${address}"></div>`))
    choice.addEventListener('click', () => {
      for (const other of list.children) other.classList.toggle('chosen', other === choice)
      chosen = address
      next.disabled = false
    })
  }
  next.addEventListener('click', () => {
    const save = make('<button class="primary">保存</button>')
    list.replaceWith(make(`<img class="w-cropper_image" src="${chosen}">`))
    next.replaceWith(save)
    save.addEventListener('click', () => {
      dialog.remove()
      setTimeout(use, 100, `${chosen}&crop=1`)
    })
  })
}

async function upload(dialog: HTMLElement, file: File, use: UseImage): Promise<void> {
  const preview = part(dialog, '[data-preview]')
  preview.textContent = '上传中'
  const address = await uploadImage(file)
  preview.replaceChildren(address ? make(`<img src="${address}">`) : '上传失败')
  if (!address) return
  const confirm = part<HTMLButtonElement>(dialog, '.primary')
  confirm.disabled = false
  confirm.addEventListener('click', () => {
    dialog.remove()
    use(address)
  })
}
