import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { FILE_INPUT, make, onFileChosen, openDialog, part } from '../../kit/page/widgets.ts'

const PART = 'FeEditorApp-a1-'
const CROP_MS = 1000

const CROP_PENDING = `<div class="cheetah-message toast"><div class="cheetah-message-notice-wrapper">
  <div class="cheetah-message-notice-content">
    <div class="cheetah-message-custom-content cheetah-message-error">封面裁剪处理中，请稍后再点击“确定”</div>
  </div>
</div></div>`

export function uploadPicture(use: (address: string) => void): void {
  const dialog = openDialog(`<div role="dialog">
    <h2>添加图片</h2>
    <button class="upload wide">本地上传</button>
    <div data-preview></div>
    <footer><button data-cancel>取消</button><button class="primary" disabled>确认</button></footer>
  </div>`)
  const preview = part(dialog, '[data-preview]')
  const confirm = part<HTMLButtonElement>(dialog, '.primary')

  async function upload(file: File): Promise<void> {
    preview.textContent = '上传中'
    const address = await uploadImage(file)
    preview.replaceChildren(address ? previewOf(URL.createObjectURL(file)) : '上传失败')
    if (!address) return
    Object.assign(confirm, { disabled: false, textContent: '确认(1)' })
    onTrusted(confirm, 'click', () => {
      dialog.remove()
      use(address)
    })
  }
  function addInput(): HTMLInputElement {
    const input = dialog.appendChild(make(FILE_INPUT)) as HTMLInputElement
    onFileChosen(input, upload)
    return input
  }

  let input = hasVariant('input-on-click') ? undefined : addInput()
  onTrusted(part(dialog, '.upload'), 'click', () => (input ??= addInput()).click())
}

/** One of the body's images, the first unless another is picked. Without any, one is uploaded. */
export function chooseCover(addresses: readonly string[], use: (address: string) => void): void {
  let [chosen = ''] = addresses
  if (!chosen) return uploadPicture(use)
  const dialog = openDialog(`<div role="dialog">
    <h2>选择封面</h2>
    <div id="x-panel-local_main" role="tabpanel" class="cheetah-tabs-tabpane-active">
      <div class="${PART}imglist"></div>
      <p class="muted">效果预览</p>
      <div class="${PART}coverWrap"><img src="${chosen}"><canvas class="${PART}imgCanvas"></canvas></div>
      <footer><button data-cancel>取消</button><button class="primary">确定(1)</button></footer>
    </div>
  </div>`)
  const choices = addresses.map((address) => {
    const choice = make(`<div class="${PART}imgWrapper"><img src="${address}"></div>`)
    choice.addEventListener('click', () => select(choice, address))
    return choice
  })
  function select(choice: HTMLElement | undefined, address: string): void {
    for (const other of choices) other.classList.toggle(`${PART}selectedItem`, other === choice)
    part<HTMLImageElement>(dialog, `.${PART}coverWrap img`).src = address
    chosen = address
  }
  part(dialog, `.${PART}imglist`).append(...choices)
  select(choices[0], chosen)

  let cropping = hasVariant('crop-pending')
  onTrusted(part(dialog, '.primary'), 'click', () => {
    if (cropping) {
      const toast = document.body.appendChild(make(CROP_PENDING))
      setTimeout(() => {
        toast.remove()
        cropping = false
      }, CROP_MS)
      return
    }
    dialog.remove()
    use(`${chosen}-cover`)
  })
}

function previewOf(blob: string): HTMLElement {
  if (!hasVariant('background-preview')) return make(`<img src="${blob}">`)
  return make(`<div class="cheetah-ui-pro-image-modal-local-upload">
    <div class="imageModal-draggable-area"><div class="image-wrapper"><div class="local-upload-op-image">
      <div class="cheetah-ui-pro-base-image">
        <div class="image" role="image" style="background-image: url(${blob})"></div>
      </div>
    </div></div></div>
    <div class="status muted">1张上传成功 拖动可调整顺序</div>
  </div>`)
}
