/*
 * Runs the cover field of the editor. A click opens a small menu, which leads to a picker of the
 * body's images or to the picture library, and both hand the chosen address to the same cropper.
 * The cropper uploads a copy, and the copy's address goes to the preview and to `set`. Until that
 * upload succeeds, the cover stays as it was.
 */
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, offerPicture, onConfirmed, showDialog } from './dialogs.ts'
import { openLibrary, upload } from './pictures.ts'

const MENU = `<div class="menu">
  <a class="js_selectCoverFromContent">从正文选择<span hidden>正文中暂无可用的图片</span></a>
  <a class="js_imagedialog">从图片库选择</a>
</div>`

/** The cover's menu opens only to a person's click. `set` gets the address of the cropped copy. */
export function addCover(
  bodyImages: () => string[],
  set: (address: string) => void,
  left: string,
): void {
  const area = element('#js_cover_area')
  // Replaces the content of .select-cover but keeps the element itself, because the click handler
  // below is attached to it.
  const show = (address: string) => {
    const preview = `<div class="js_cover_preview_new" style="background-image: url('${address}')"></div>`
    part(area, '.select-cover').replaceChildren(make(preview))
    set(address)
  }
  const crop = (address: string) => openCropper(address, show)
  // A cover kept from the draft skips the cropper. An empty string means that there is none yet.
  if (left) show(left)

  onTrusted(part(area, '.select-cover'), 'click', () => {
    if (area.querySelector('.menu')) return
    const menu = make(MENU)
    // Clicks on both entries bubble up to here, so the menu closes whichever is chosen.
    menu.addEventListener('click', () => menu.remove())
    // The images are read at the click, so the picker offers what the body holds at that moment.
    part(menu, '.js_selectCoverFromContent').addEventListener('click', () =>
      openPicker(bodyImages(), crop),
    )
    part(menu, '.js_imagedialog').addEventListener('click', () =>
      openLibrary('选择图片', '下一步', crop),
    )
    // Goes beside .select-cover and not into it, so a click in the menu doesn't reach the handler
    // that opens it.
    area.append(menu)
  })
}

function openPicker(addresses: string[], take: (address: string) => void): void {
  const dialog = showDialog({
    title: '选择图片',
    wrapperClass: 'weui-desktop-dialog_img-picker',
    body: '<ul class="previews"></ul>',
    footer: mainButton('下一步') + CANCEL,
  })
  let chosen = ''
  // offerPicture enables it at the first choice, so confirming can't come before choosing. With no
  // images in the body it stays disabled.
  part<HTMLButtonElement>(dialog, '.primary').disabled = true
  for (const address of addresses) {
    // The list shows a smaller size: /640?wx_fmt=png becomes /300?wx_fmt=png. An address without
    // /640? stays the same, and `chosen` gets the full address in either case.
    const thumbnail = address.replace('/640?', '/300?')
    const item = `<li class="appmsg_content_img_item">
      <span class="appmsg_content_img cover" style="background-image: url('${thumbnail}')"></span>
    </li>`
    offerPicture(dialog, item, () => (chosen = address))
  }
  onConfirmed(dialog, () => take(chosen))
}

function openCropper(address: string, take: (cropped: string) => void): void {
  const dialog = showDialog({
    title: '编辑封面',
    body: `<img class="crop-area" src="${address}">`,
    footer: mainButton('确认') + CANCEL,
  })
  onConfirmed(dialog, async () => {
    // The copy has the same bytes, so a test can tell which picture became the cover.
    const picture = await (await fetch(address)).blob()
    // On failure `upload` has already told the author and answers undefined, so the old cover is
    // kept.
    const cropped = await upload(new File([picture], 'cover', { type: picture.type }))
    if (cropped) take(cropped)
  })
}
