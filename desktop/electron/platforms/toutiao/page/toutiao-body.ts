/** Reads what the body holds, without what the editor draws for itself. */
import { isWithinDomains, parseSecureAddress } from '../../../core/outside-address.ts'
import { TOUTIAO } from '../../../core/settings/platforms.ts'
import { textNodesOf } from '../../../page/editing.ts'
import { all, isLeaf, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { areImageKeys } from '../../kit/image-keys.ts'
import { sameList } from '../../kit/lists.ts'
import { CONTENT_IMAGES, isLoaded, sourceOf } from '../../kit/page/images.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import type { ArticleSpec, BodyPosition } from '../toutiao-commands.ts'
import { shownText } from './toutiao-controls.ts'

const PLACEHOLDER =
  'span.syl-placeholder.ProseMirror-widget[ignoreel="true"][contenteditable="false"]'
const ATOMS = `${CONTENT_IMAGES},video,audio,iframe,object,embed,canvas,table,hr,[contenteditable="false"]`

export interface ImageSnapshot {
  images: HTMLImageElement[]
  /** Empty for an image of another host. */
  keys: string[]
  loaded: boolean
}

/** What the platform calls a stored image; empty for any other address. A resized copy has its own. */
export function platformImageKey(address: string): string {
  const url = parseSecureAddress(address)
  if (!url) return ''
  const isOwn =
    url.hostname === TOUTIAO.draftImageHost || isWithinDomains(url.hostname, TOUTIAO.imageDomains)
  return isOwn ? url.origin + url.pathname : ''
}

export function imageKey(image: HTMLImageElement): string {
  return platformImageKey(sourceOf(image))
}

export function bodyText(body: HTMLElement): string {
  const drawn = drawnParts(body)
  if (drawn.length === 0) return shownText(body)
  return articleTextNodes(body, drawn)
    .map(({ data }) => data)
    .join('')
}

/** Content that isn't text. */
export function atomsOf(field: Element): Element[] {
  const placeholders = placeholdersOf(field)
  return all(field, ATOMS).filter((atom) => !placeholders.includes(atom))
}

export function imageSnapshot(scope: Element): ImageSnapshot {
  const copies = scope.matches('.ProseMirror') ? imageWidgets(scope).map(({ shown }) => shown) : []
  const everyImage = all<HTMLImageElement>(scope, CONTENT_IMAGES)
  const images = everyImage.filter((image) => !copies.includes(image))
  return { images, keys: images.map(imageKey), loaded: everyImage.every(isLoaded) }
}

/** Exactly the article's images, by the keys that were pinned as each was placed. */
export function sameImages(
  { keys, loaded }: ImageSnapshot,
  { images, imageKeys = [] }: ArticleSpec,
): boolean {
  return loaded && areImageKeys(keys, images.length) && sameList(keys, imageKeys)
}

/** Where a range begins. */
export function positionOf(
  body: HTMLElement,
  { startContainer, startOffset }: Range,
): BodyPosition {
  const before = new Range()
  before.setStart(body, 0)
  before.setEnd(startContainer, startOffset)
  const text = articleTextNodes(body, drawnParts(body))
    .filter((node) => before.intersectsNode(node))
    .map((node) => (node === startContainer ? node.data.slice(0, startOffset) : node.data))
  const images = imageSnapshot(body).images.filter((image) => before.intersectsNode(image))
  return { text: canonicalText(text.join('')), imageKeys: images.map(imageKey) }
}

function articleTextNodes(body: Element, drawn: readonly Element[]): Text[] {
  return textNodesOf(body).filter((node) => !drawn.some((part) => part.contains(node)))
}

function drawnParts(body: Element): Element[] {
  return [...placeholdersOf(body), ...imageWidgets(body).map(({ mask }) => mask)]
}

function placeholdersOf(body: Element): Element[] {
  return all(body, PLACEHOLDER).filter(
    (widget) => isLeaf(widget) && wordsOf(widget) === '请输入正文',
  )
}

/** The editor holds each picture twice: hidden as it will be published, and in a mask for editing. */
function imageWidgets(body: Element): { mask: Element; shown: HTMLImageElement }[] {
  return all(body, 'div[__syl_tag="true"]').flatMap((widget) => {
    const template = only(all(widget, ':scope > templ').filter(isPutAway))
    const mask = only(all(widget, ':scope > mask'))
    const source = template && only(all<HTMLImageElement>(template, '.pgc-img > img'))
    const shown = mask && only(all<HTMLImageElement>(mask, '.pgc-image img'))
    if (!mask || !source || !shown || all(widget, 'img').length !== 2) return []
    return imageKey(source) && imageKey(source) === imageKey(shown) ? [{ mask, shown }] : []
  })
}

function isPutAway(element: HTMLElement): boolean {
  return element.style.display === 'none' || getComputedStyle(element).display === 'none'
}
