import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { make } from '../../kit/page/widgets.ts'

const TRANSCODING_MS = 800

/** Answers the addresses of the pictures in their order, or none if one wasn't taken. */
export async function uploadPictures(holder: HTMLElement, files: File[]): Promise<string[]> {
  const screen = make('<div class="phone-screen-x"></div>')
  holder.append(screen)
  if (files.length === 0) return []
  screen.append(make('<div class="progress-container-x">上传中 40%</div>'))
  const addresses = await Promise.all(files.map(uploadImage))
  if (!addresses.every((address) => address !== undefined)) {
    screen.replaceChildren(make('<div class="error-x">上传失败</div>'))
    return []
  }
  const previews = files.map((file) => URL.createObjectURL(file))
  const slide = (address = '', more = '') =>
    make(`<div class="slick-slide ${more}"><img src="${address}"></div>`)
  // The carousel goes round by copies of its ends.
  screen.replaceChildren(
    slide(previews.at(-1), 'slick-cloned'),
    ...previews.map((address) => slide(address)),
    slide(previews[0], 'slick-cloned'),
  )
  return addresses
}

/** Answers the video's address, or nothing if it wasn't taken. */
export async function uploadVideo(holder: HTMLElement, file: File | undefined): Promise<string> {
  if (!file) return ''
  const progress = make('<div class="progress-div">上传中 35%</div>')
  holder.append(progress)
  const address = await uploadImage(file)
  await new Promise((resolve) => setTimeout(resolve, TRANSCODING_MS))
  if (!address || hasVariant('transcoding-fails')) {
    progress.textContent = address ? '转码失败' : '上传失败'
    return ''
  }
  progress.replaceWith(
    make(
      `<div><video controls src="${URL.createObjectURL(file)}"></video><span>重新上传</span></div>`,
    ),
  )
  return address
}
