import { uploadImage } from '../../kit/page/editor-kit.ts'
import { renderLate } from '../../kit/page/page-kit.ts'
import { onFileChosen, part, showToast } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, offerPicture, onConfirmed, showDialog } from './dialogs.ts'
import { LIBRARY_PATH } from './paths.ts'

export const FILE_INPUT = '<input type="file" accept="image/*">'

/** Answers the picture's address, or tells the author that it wasn't taken. */
export async function upload(file: File): Promise<string | undefined> {
  const address = await uploadImage(file)
  if (!address) showToast('上传失败，请重试')
  return address
}

/** The picture library: all that the account has ever uploaded, and a way to add to it. */
export function openLibrary(title: string, action: string, take: (address: string) => void): void {
  const dialog = showDialog({
    title,
    wrapperClass: 'weui-desktop-dialog_img-picker',
    body: `<label class="upload">上传文件${FILE_INPUT}</label><div class="previews"></div>`,
    footer: mainButton(action) + CANCEL,
  })
  let chosen = ''
  const offer = (address: string, place?: { isNew: boolean }) => {
    const item = `<div class="weui-desktop-img-picker__item"><img src="${address}"></div>`
    offerPicture(dialog, item, () => (chosen = address), place)
  }
  part<HTMLButtonElement>(dialog, '.primary').disabled = true
  // The list comes later than its dialog.
  renderLate(() => {
    void earlierPictures().then((addresses) => {
      for (const address of addresses) offer(address)
    })
  })
  onFileChosen(part(dialog, 'input'), async (file) => {
    const address = await upload(file)
    if (!address) return
    offer(address, { isNew: true })
    part<HTMLButtonElement>(dialog, '.primary').disabled = false
  })
  onConfirmed(dialog, () => chosen && take(chosen))
}

async function earlierPictures(): Promise<string[]> {
  return (await (await fetch(LIBRARY_PATH)).json()) as string[]
}
