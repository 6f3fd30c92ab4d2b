import { isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../../core/outside-address.ts'
import { XIAOHONGSHU } from '../../../../core/settings/platforms.ts'
import { all, only } from '../../../../page/elements.ts'
import { sameList } from '../../../kit/lists.ts'
import { HOST_LABEL } from '../../shared/asset-key.ts'
import { shown } from '../../shared/page/shown.ts'
import { must } from '../../shared/refused.ts'
import { MAX_SLIDES, type GalleryCounts } from '../receipt-commands.ts'
import { SHOWN } from './note-manager.ts'

const POSITION = 'data-swiper-slide-index'
const MAX_SIDE = 100_000
const MAX_ADDRESS_LENGTH = 8192
const RENDITION = /!nd_dft_(?:wlteh|wgth)_webp_3$/u
/** The time and the signature that the CDN puts before a file's id. */
const ROUTE = /^\/(?:\d{12}|\d{14})\/[\da-f]{32}(?=\/)/iu

/** Refuses unless the gallery shows the posted cards in order. Answers a test of whether it still does. */
export function requireGallery(
  root: Element,
  postedIds: readonly string[],
  counts: GalleryCounts,
): () => boolean {
  const media = only(all(root, '.media-container'))
  must(media, 'gallery-ambiguous')
  const [gallery, another] = all(media, '.swiper-wrapper')
  must(gallery, 'gallery-missing')
  must(!another, 'gallery-ambiguous')
  must(shown(media, SHOWN) && shown(gallery, SHOWN), 'gallery-hidden')

  const children = [...gallery.children]
  must(isWhole(children.length, 1, MAX_SLIDES), 'gallery-structure')
  must(
    children.every((child) => child.matches('.swiper-slide')),
    'gallery-structure',
  )
  // A gallery that goes round has copies of its ends.
  const slides = children.filter((child) => !child.matches('.swiper-slide-duplicate'))
  counts.imageCount = slides.length
  must(slides.length === postedIds.length, 'image-count-mismatch')
  const images = slides.flatMap((slide) => only(all<HTMLImageElement>(slide, 'img')) ?? [])
  const isInSlide = (image: Element) => image.closest('.swiper-slide')?.parentElement === gallery
  must(images.length === slides.length && all(media, 'img').every(isInSlide), 'gallery-structure')
  const positions = slides.map((slide) => slide.getAttribute(POSITION))
  const isInOrder = positions.every((position, index) => position === String(index))
  must(isInOrder || positions.every((position) => position === null), 'image-order-unconfirmed')

  const describeImages = () => images.flatMap(describe)
  const described = describeImages()
  images.forEach((image, index) => {
    must(shown(slides[index], SHOWN) && shown(image, SHOWN), 'image-hidden')
    requirePicture(image, postedIds[index] ?? '')
    counts.decodedCount += 1
  })
  return () =>
    gallery.isConnected &&
    sameList([...gallery.children], children) &&
    sameList(describeImages(), described)
}

function requirePicture(image: HTMLImageElement, fileId: string): void {
  must(
    cdnIdentity(image.src, fileId) && cdnIdentity(image.currentSrc, fileId),
    'image-identity-unconfirmed',
  )
  const hasSize = [image.naturalWidth, image.naturalHeight].every((side) =>
    isWhole(side, 1, MAX_SIDE),
  )
  must(image.complete && hasSize, 'image-decode-pending')
}

function describe(image: HTMLImageElement): unknown[] {
  const { isConnected, src, currentSrc, srcset, complete, naturalWidth, naturalHeight } = image
  return [isConnected, src, currentSrc, srcset, complete, naturalWidth, naturalHeight]
}

/** Whether the address is the platform's own for exactly this file. */
function cdnIdentity(address: string, fileId: string): boolean {
  if (!isWellFormedText(address, MAX_ADDRESS_LENGTH) || /[\s\p{Cc}]/u.test(address)) return false
  const url = parseSecureAddress(address)
  if (!url || url.hash || !isImageHost(url.hostname)) return false
  // A file's id has no "!", "%" or backslash, so no other suffix and no encoding can match.
  const path = url.pathname.replace(RENDITION, '')
  return [path, path.replace(ROUTE, '')].includes(`/${fileId}`)
}

function isImageHost(host: string): boolean {
  if (host === XIAOHONGSHU.imageHost) return true
  return (
    host.endsWith(`.${XIAOHONGSHU.imageDomain}`) &&
    host.split('.').every((label) => HOST_LABEL.test(label))
  )
}
