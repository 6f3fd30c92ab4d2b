import { isWithinDomains, parseSecureAddress } from '../../../core/outside-address.ts'
import { CTRIP } from '../../../core/settings/platforms.ts'
import { all, innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import type { PickerAnswer, UploadOffer } from '../../kit/common-commands.ts'
import { areImageKeys } from '../../kit/image-keys.ts'
import { BUTTONS, findPressable, labelled } from '../../kit/page/controls.ts'
import {
  answerUploadOffer,
  declaredImageInputs,
  isLoaded,
  sourceOf,
} from '../../kit/page/images.ts'
import type { GalleryState, NoteSpec } from '../ctrip-commands.ts'
import { findEditor, SHOWN } from './ctrip-editors.ts'

const ITEM = '.ant-upload-list-item,.r-d-upload-image-container-done'
const DONE = '.ant-upload-list-item-done,.r-d-upload-image-container-done'
const UPLOADER = '.ant-upload,[class*="r-d-upload"],[class*="image-upload"]'
const ENTRY_LABELS = ['上传图片', '添加图片', '本地上传']
const PREVIEW_PATH = /^\/target\/([a-zA-Z\d]{21})_W_800_10000_Q90\.(png|jpg)$/u

/** The same for an image and its preview; empty for one that isn't the platform's. */
export function imageKey(address: string): string {
  const url = parseSecureAddress(address)
  if (!url || !isWithinDomains(url.hostname, CTRIP.imageDomains)) return ''
  const preview = url.hostname === CTRIP.previewImageHost && PREVIEW_PATH.exec(url.pathname)
  return preview
    ? `https://${CTRIP.canonicalImageHost}/images/${preview[1]}.${preview[2]}`
    : url.origin + url.pathname
}

/** Undefined until the run has pinned every image. */
export function expectedImageKeys({ imageCount = 0, imageKeys = [] }: NoteSpec) {
  const keys = imageKeys.map(imageKey)
  return areImageKeys(keys, imageCount) ? keys : undefined
}

export function readGallery() {
  const items = innermost(allVisible(document, ITEM, SHOWN))
  const imageKeys = items
    .filter((item) => item.matches(DONE))
    .map(loadedImageOf)
    .map((image) => (image ? imageKey(sourceOf(image)) : ''))
    .filter(Boolean)
  const anyIs = (state: RegExp) => items.some(({ className }) => state.test(className))
  return {
    imageKeys,
    pending: anyIs(/uploading/u) || imageKeys.length < items.length,
    failed: anyIs(/error|failed/u),
    uploadItems: items.length,
    loadedImages: items.filter(loadedImageOf).length,
  }
}

export function readUploads({ includeImageKeys }: { includeImageKeys?: boolean }): GalleryState {
  const { imageKeys, pending, failed } = readGallery()
  return { count: imageKeys.length, pending, failed, ...(includeImageKeys && { imageKeys }) }
}

export function offerUploadInput(offer: UploadOffer): PickerAnswer {
  if (!findEditor()) return { inputReady: false }
  return answerUploadOffer(offer, {
    inputs: declaredImageInputs(document).filter((input) => input.closest(UPLOADER)),
    entries: labelled(findPressable(document, `${BUTTONS},label`, SHOWN), ...ENTRY_LABELS),
  })
}

function loadedImageOf(item: Element): HTMLImageElement | undefined {
  const image = only(all<HTMLImageElement>(item, 'img'))
  return image && isLoaded(image) ? image : undefined
}
