/** Whether the editor, or a public page, holds the article. */
import { isWithinDomains } from '../../../core/outside-address.ts'
import { NETEASE } from '../../../core/settings/platforms.ts'
import { fieldText, textNodesOf } from '../../../page/editing.ts'
import { all } from '../../../page/elements.ts'
import { markersIn } from '../../../core/markers.ts'
import { canonicalText } from '../../../page/page-text.ts'
import type { ContentSpec, DraftCheck } from '../../kit/common-commands.ts'
import { labelled } from '../../kit/page/controls.ts'
import { formatsHold } from '../../kit/page/formats.ts'
import { areArticleImages, isUploaded, shownImages, sourceOf } from '../../kit/page/images.ts'
import { findEditor } from './netease-fields.ts'

const CAPTION = '[contenteditable="false"] .rich-editor-image-container .rich-editor-image-remark'
/** Stands as plain text in the empty caption under every picture. */
const CAPTION_HINT = '点击输入图片描述（最多30字）'
/** The image service appends its transformations behind the extension. */
const EXTENSION = /\.(?:png|jpe?g|webp|gif)(?:\.[^/]*)?$/iu

export function checkDraft(spec: ContentSpec): DraftCheck {
  const editor = findEditor()
  if (!editor) return { ready: false, matches: false }
  const { title, body } = editor
  const images = shownImages(body, imageKey)
  const titleMatches = canonicalText(fieldText(title)) === canonicalText(spec.title)
  return {
    ready: true,
    titleMatches,
    matches: titleMatches && holdsArticle(body, spec),
    imageKeys: images.map(({ key }) => key),
    imageCount: images.filter(isUploaded).length,
    // As rendered: without a break behind it, a marker would run into the next paragraph's digits.
    markers: markersIn(body.innerText, spec.images),
  }
}

export function holdsArticle(body: HTMLElement, spec: ContentSpec): boolean {
  return (
    canonicalText(bodyText(body)) === spec.text &&
    areArticleImages(shownImages(body, imageKey), spec) &&
    formatsHold(body, spec.formats)
  )
}

export function bodyText(body: HTMLElement): string {
  if (!body.matches('.public-DraftEditor-content')) return body.innerText
  const hints = labelled(all(body, CAPTION), CAPTION_HINT)
  return textNodesOf(body)
    .filter((node) => !hints.some((hint) => hint.contains(node)))
    .map(({ data }) => data)
    .join('')
}

/** The same for every size and format of one uploaded image; empty for one that isn't the platform's. */
export function imageKey(image: HTMLImageElement): string {
  if (!URL.canParse(sourceOf(image))) return ''
  const { protocol, username, password, hostname, origin, pathname } = new URL(sourceOf(image))
  const isPlain = protocol === 'https:' && !username && !password
  const isHosted = isPlain && isWithinDomains(hostname, NETEASE.imageDomains)
  return isHosted ? origin + pathname.replace(EXTENSION, '') : ''
}
