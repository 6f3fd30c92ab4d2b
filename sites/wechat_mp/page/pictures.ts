import { uploadImage } from '../../kit/page/editor-kit.ts'
import { onFileChosen, part, showToast } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, offerPicture, onConfirmed, showDialog } from './dialogs.ts'

export const FILE_INPUT = '<input type="file" accept="image/*">'

/** Answers the picture's address, or tells the author that it wasn't taken. */
export async function upload(file: File): Promise<string | undefined> {
  const address = await uploadImage(file)
  if (!address) showToast('上传失败，请重试')
  return address
}

/** The picture library: a file is uploaded, chosen from the previews and handed over. */
export function openLibrary(title: string, action: string, take: (address: string) => void): void {
  const dialog = showDialog({
    title,
    body: `<label class="upload">上传文件${FILE_INPUT}</label><div class="previews"></div>`,
    footer: mainButton(action) + CANCEL,
  })
  let chosen = ''
  part<HTMLButtonElement>(dialog, '.primary').disabled = true
  onFileChosen(part(dialog, 'input'), async (file) => {
    const address = await upload(file)
    if (!address) return
    const item = `<div class="weui-desktop-img-picker__item"><img src="${address}"></div>`
    offerPicture(dialog, item, () => (chosen = address))
    part<HTMLButtonElement>(dialog, '.primary').disabled = false
  })
  onConfirmed(dialog, () => chosen && take(chosen))
}
