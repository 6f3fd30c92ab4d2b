import { hasVariant, uploadImage } from '../../kit/page/editor-kit.ts'
import { make } from '../../kit/page/widgets.ts'
import type { WorkFields } from './work-contract.ts'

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
  showPictures(
    screen,
    files.map((file) => URL.createObjectURL(file)),
  )
  return addresses
}

/** Of a work that was left. */
export function showMedia(holder: HTMLElement, { gallery, video }: WorkFields): void {
  const screen = make('<div class="phone-screen-x"></div>')
  if (gallery.length > 0) {
    holder.append(screen)
    showPictures(screen, gallery)
  }
  if (video) holder.append(player(video))
}

function showPictures(screen: HTMLElement, previews: string[]): void {
  const slide = (address = '', more = '') =>
    make(`<div class="slick-slide ${more}"><img src="${address}"></div>`)
  // The carousel goes round by copies of its ends.
  screen.replaceChildren(
    slide(previews.at(-1), 'slick-cloned'),
    ...previews.map((address) => slide(address)),
    slide(previews[0], 'slick-cloned'),
  )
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
  progress.replaceWith(player(URL.createObjectURL(file)))
  return address
}

function player(address: string): HTMLElement {
  return make(`<div><video controls src="${address}"></video><span>重新上传</span></div>`)
}
