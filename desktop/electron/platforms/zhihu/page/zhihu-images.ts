import { isWithinDomains } from '../../../core/outside-address.ts'
import { ZHIHU } from '../../../core/settings/platforms.ts'
import { shownImages, sourceOf, type ShownImage } from '../../kit/page/images.ts'

const IDENTITY = /\/v2-([0-9a-f]{32,64})(?:[_.~]|$)/u

/** The same for every size and format of one uploaded image. */
function imageKey(address: string | null): string {
  if (!address || !URL.canParse(address)) return ''
  const { protocol, hostname, origin, pathname } = new URL(address)
  if (protocol !== 'https:') return ''
  const identity = IDENTITY.exec(pathname)
  if (hostname === ZHIHU.draftImageHost) return identity?.index === 0 ? (identity[1] ?? '') : ''
  return isWithinDomains(hostname, ZHIHU.imageDomains) ? (identity?.[1] ?? origin + pathname) : ''
}

export function draftKey(image: HTMLImageElement): string {
  return imageKey(sourceOf(image))
}

/**
 * A published image has a watermark and with it a new identity. It counts as the draft's image only
 * when it names that as its original and all its renditions agree on the new one.
 */
export function publishedKey(image: HTMLImageElement): string {
  const shown = draftKey(image)
  const original = /^v2-([0-9a-f]{32,64})$/u.exec(image.dataset.originalToken ?? '')?.[1]
  const renditions = [image.dataset.actualsrc, image.dataset.original].map((address) =>
    imageKey(address ?? null),
  )
  const coherent = /^[0-9a-f]{32,64}$/u.test(shown) && renditions.every((key) => key === shown)
  return original && coherent ? original : shown
}

export function imagesOf(scope: ParentNode, keyOf = draftKey): ShownImage[] {
  return shownImages(scope, keyOf)
}

export function imageKeysOf(scope: ParentNode): string[] {
  return imagesOf(scope).map(({ key }) => key)
}
