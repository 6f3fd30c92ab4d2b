/** The article as a body holds it, without the controls that the editor draws around its images. */
import { isWithinDomains, parseSecureAddress } from '../../../core/outside-address.ts'
import { SOHU } from '../../../core/settings/platforms.ts'
import { fieldText } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { markerPositions } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import type { ContentSpec, DraftCheck } from '../../kit/common-commands.ts'
import { formatsHold } from '../../kit/page/formats.ts'
import {
  areArticleImages,
  isLoaded,
  isUploaded,
  sourceOf,
  type ShownImage,
} from '../../kit/page/images.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { findEditor } from './sohu-fields.ts'

const LEGACY_IMAGE_HOSTS: readonly string[] = SOHU.legacyImageHosts
const STORED_IMAGE = /\/images\d+\/.+/u
const IMAGE_EXTENSION = /\.(?:png|jpe?g|webp|gif)$/iu

const IMAGE_BLOCK = '.ql-image-container[contenteditable="false"]:has(> img)'
const IMAGE_CONTROLS = ':is(.img-edit,.img-del)[contenteditable="false"],button.img-retry-btn'
const EMPTY_CAPTION = '.img-desc[contenteditable="true"][data-desc=""]'
const CAPTION_PROMPT = '点击添加图片描述（最多60个字）'

export type Token = Text | HTMLImageElement

export function checkDraft(spec: ContentSpec): DraftCheck {
  const editor = findEditor()
  if (!editor) return { ready: false, matches: false }
  const titleMatches = canonicalText(fieldText(editor.title)) === canonicalText(spec.title)
  const images = imageRows(editor.body)
  // Node by node: joined to a paragraph that begins with a digit, a marker would read as another.
  const texts = semanticTokens(editor.body).filter(isText)
  return {
    ready: true,
    titleMatches,
    matches: titleMatches && holdsArticle(editor.body, spec),
    imageKeys: images.map(({ key }) => key),
    imageCount: images.filter(isUploaded).length,
    markers: spec.images
      .map(({ marker }) => marker)
      .filter((marker) => texts.some(({ data }) => markerPositions(data, marker).length > 0)),
  }
}

export function holdsArticle(body: HTMLElement, spec: ContentSpec): boolean {
  return (
    canonicalText(bodyText(body)) === spec.text &&
    areArticleImages(imageRows(body), spec) &&
    formatsHold(body, spec.formats, ({ href }) => href, bodyText)
  )
}

export function bodyText(root: HTMLElement): string {
  return textOfTokens(semanticTokens(root))
}

/** The texts and images that a reader would get, in their order. */
export function semanticTokens(node: Node): Token[] {
  if (isText(node)) return [node]
  if (node.nodeType !== Node.ELEMENT_NODE || isLeftOut(node as Element)) return []
  if (node.nodeName === 'IMG') return [node as HTMLImageElement]
  return [...node.childNodes].flatMap((child) => semanticTokens(child))
}

export function textOfTokens(tokens: readonly Token[]): string {
  return tokens.map((token) => (isText(token) ? token.data : '')).join('')
}

export function isText(node: Node): node is Text {
  return node.nodeType === Node.TEXT_NODE
}

export function imageRows(root: ParentNode): ShownImage[] {
  return all<HTMLImageElement>(root, 'img').map(imageRow)
}

export function imageRow(image: HTMLImageElement): ShownImage {
  const block = image.closest('.ql-image-container')
  const isUnfinished = block?.matches('.uploading,.error,:has(.img-retry-btn)') === true
  return { key: imageKey(sourceOf(image)), loaded: isLoaded(image) && !isUnfinished }
}

/** Names a stored image whichever host serves it, with or without its extension. Empty for others. */
export function imageKey(address: string): string {
  const url = parseSecureAddress(address)
  if (!url) return ''
  const { hostname, origin, pathname } = url
  if (!isWithinDomains(hostname, SOHU.imageDomains) && !LEGACY_IMAGE_HOSTS.includes(hostname))
    return ''
  return STORED_IMAGE.exec(pathname)?.[0].replace(IMAGE_EXTENSION, '') ?? origin + pathname
}

function isLeftOut(element: Element): boolean {
  if (element.matches('script,style,template,[hidden]')) return true
  const { display, visibility } = getComputedStyle(element)
  if (display === 'none' || visibility === 'hidden') return true
  if (!element.parentElement?.matches(IMAGE_BLOCK)) return false
  const isPrompt = element.matches(EMPTY_CAPTION) && wordsOf(element) === CAPTION_PROMPT
  return isPrompt || element.matches(IMAGE_CONTROLS)
}
