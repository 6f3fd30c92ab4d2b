/** Whether the editor, or a public page, holds the article. */
import { ZHIHU } from '../../../core/settings/platforms.ts'
import { fieldText, textNodesOf } from '../../../page/editing.ts'
import { all, only } from '../../../page/elements.ts'
import { markersIn } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { isVisible } from '../../../page/visibility.ts'
import type { ContentSpec, DraftCheck } from '../../kit/common-commands.ts'
import { sameList } from '../../kit/lists.ts'
import { formatsHold } from '../../kit/page/formats.ts'
import {
  areArticleImages,
  CONTENT_IMAGES,
  isLoaded,
  isUploaded,
  pinnedImages,
  type ShownImage,
} from '../../kit/page/images.ts'
import { findEditor } from './zhihu-fields.ts'
import { draftKey, imageKeysOf, imagesOf } from './zhihu-images.ts'

/** Stands as plain text in the empty caption under every uploaded image. */
export const CAPTION_HINT = '添加图片注释，不超过140字（可选）'
export const HINT_ATTRIBUTES = ['placeholder', 'data-placeholder', 'aria-placeholder']

export function checkDraft(spec: ContentSpec & { revealImages?: boolean }): DraftCheck {
  const editor = findEditor()
  if (!editor) return { ready: false, matches: false }
  const { title, body } = editor
  if (spec.revealImages === true) revealImages(body, spec)
  const images = imagesOf(body)
  const placed = images.filter(isUploaded)
  const text = bodyText(body, spec.text)
  const titleMatches = canonicalText(fieldText(title)) === canonicalText(spec.title)
  return {
    ready: true,
    titleMatches,
    textMatches: text === spec.text,
    matches: titleMatches && holdsArticle(body, spec, { text, images }),
    imageKeys: images.map(({ key }) => key),
    imageCount: placed.length,
    pending: placed.length < images.length,
    markers: markersIn(body.innerText, spec.images),
  }
}

export function holdsArticle(
  scope: Element,
  spec: ContentSpec,
  shown: { text: string; images: ShownImage[] },
): boolean {
  return (
    shown.text === spec.text && areArticleImages(shown.images, spec) && showsFormats(scope, spec)
  )
}

export function showsFormats(scope: Element, spec: ContentSpec): boolean {
  return formatsHold(scope, spec.formats, (link) =>
    link.hostname === ZHIHU.outboundLinkHost ? link.searchParams.get('target') : link.href,
  )
}

/**
 * The editor's text without the hints of empty captions. They are left out node by node, never by
 * searching for their words: an article may say the same.
 */
export function bodyText(body: HTMLElement, expectedText: string): string {
  const shown = canonicalText(body.innerText)
  if (shown === expectedText) return shown
  const hints = new Set(
    all(body, 'figcaption')
      .filter((caption) => isEmptyCaption(caption, body))
      .map((caption) => caption.firstChild),
  )
  if (hints.size === 0) return shown
  const nodes = textNodesOf(body).filter((node) => isRendered(node, body))
  // Styling that the nodes don't account for keeps the strict comparison.
  return joined(nodes) === shown ? joined(nodes.filter((node) => !hints.has(node))) : shown
}

function joined(nodes: readonly Text[]): string {
  return canonicalText(nodes.map(({ data }) => data).join(''))
}

function isEmptyCaption(caption: HTMLElement, body: HTMLElement): boolean {
  const node = only([...caption.childNodes])
  const figure = caption.closest('figure')
  if (node?.nodeType !== Node.TEXT_NODE || !figure || !body.contains(figure)) return false
  const image = only(all<HTMLImageElement>(figure, 'img'))
  return (
    canonicalText(node.nodeValue) === CAPTION_HINT &&
    isVisible(caption) &&
    !['contenteditable', ...HINT_ATTRIBUTES].some((name) => caption.hasAttribute(name)) &&
    (caption.getAttribute('aria-hidden') ?? 'false') === 'false' &&
    figure.getAttribute('contenteditable') === 'false' &&
    all(figure, 'figcaption').length === 1 &&
    caption.closest('[contenteditable]')?.getAttribute('contenteditable') === 'false' &&
    image?.closest('figure') === figure &&
    isLoaded(image) &&
    draftKey(image) !== ''
  )
}

function isRendered({ parentElement: parent }: Text, body: HTMLElement): boolean {
  if (!parent || getComputedStyle(parent).visibility !== 'visible') return false
  for (
    let element: Element | null = parent;
    element && element !== body;
    element = element.parentElement
  ) {
    if (getComputedStyle(element).display === 'none') return false
  }
  return true
}

/** A reopened draft loads its images lazily, and in a window at the back not at all. */
function revealImages(body: HTMLElement, spec: ContentSpec): void {
  if (!pinnedImages(spec) || !sameList(imageKeysOf(body), spec.imageKeys)) return
  const waiting = all<HTMLImageElement>(body, CONTENT_IMAGES).filter((image) => !isLoaded(image))
  for (const image of waiting) image.loading = 'eager'
  waiting[0]?.scrollIntoView({ block: 'center', behavior: 'instant' })
}
