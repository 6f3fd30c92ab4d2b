import { all } from '../../../page/elements.ts'
import type { ContentSpec } from '../common-commands.ts'
import { areImageKeys } from '../image-keys.ts'

const ACCEPTS_IMAGES = /image|\.png|\.jpe?g|\.webp|\.gif/iu
const UPLOAD_ID = /^[0-9a-f-]{36}$/u

export function isLoaded(image: HTMLImageElement): boolean {
  return image.complete && image.naturalWidth > 0
}

export function sourceOf(image: HTMLImageElement): string {
  return image.currentSrc || image.src
}

/** Whether the run has pinned what the platform calls each of the article's images. */
export function pinnedImages({
  images,
  imageKeys,
}: Pick<ContentSpec, 'images' | 'imageKeys'>): boolean {
  return areImageKeys(imageKeys ?? [], images.length)
}

/** The enabled file inputs that take images, or anything. */
export function imageInputs(scope: ParentNode): HTMLInputElement[] {
  return all<HTMLInputElement>(scope, 'input[type="file"]').filter(
    (input) => !input.disabled && (!input.accept || ACCEPTS_IMAGES.test(input.accept)),
  )
}

/** Names the one input that the host may give the armed image. False for what is no upload's id. */
export function tagUploadInput(input: HTMLInputElement, uploadId: unknown): boolean {
  if (typeof uploadId !== 'string' || !UPLOAD_ID.test(uploadId)) return false
  input.setAttribute('data-vyr-image-upload', uploadId)
  return true
}
