import { BAIJIAHAO, DAYU } from '../../core/settings/platforms.ts'
import { isTextField, type Editor } from '../../page/editing.ts'
import { all } from '../../page/elements.ts'
import { markerPositions, withoutMarkers } from '../../core/markers.ts'
import { canonicalText } from '../../page/page-text.ts'
import type { DraftContent } from './editor-writing.ts'
import { shownText } from './marked-nodes.ts'

/** What editors put among the user's text. */
const EDITOR_ADDITIONS = `.syl-placeholder, .ProseMirror-widget[contenteditable="false"],
  [ignoreel="true"][contenteditable="false"], .ProseMirror-separator, [data-bjh-caption-for],
  .bjh-image-helper`
const PLACEHOLDER =
  /^(?:请输入正文|从这里开始写正文|请输入文章正文|在这里输入正文|添加作品(?:描述|简介)\.{0,3})$/u
const WELCOME_DOCUMENT = '欢迎使用Markdown编辑器'
const MARKDOWN_IMAGE = /!\[[^\]]*\]\((https?:[^\s)]*)\)/gu
const GALLERY_IMAGES = `[class*="phone-screen"] .slick-slide:not(.slick-cloned) img, .ant-upload-list img,
  [class*="upload" i] img, [class*="preview" i] img, [class*="image-item" i] img, [class*="card" i] img`
const DECORATION = /avat[ae]r|logo|icon|preview-card|like-bg|preview-pause|imgDel/iu

export interface EditorSpec extends Omit<DraftContent, 'html'> {
  images?: { marker: string }[]
  imageCount?: number
}

/** Compares the fields with the article, and answers as a platform's own `check` would. */
export function checkEditor(editor: Editor, spec: EditorSpec) {
  const { images = [], imageCount = images.length } = spec
  const title = readTitle(editor.title)
  const body = readBody(editor.body)
  const expected = spec.caption ?? spec.text ?? spec.markdown ?? ''
  const isMarkdown = spec.markdown !== undefined && spec.text === undefined
  const stripped = (text: string) =>
    canonicalText(withoutMarkers(isMarkdown ? text.replace(MARKDOWN_IMAGE, '') : text, images))
  const agreeAs = (form: (text: string) => string) =>
    !form(expected) || form(expected) === form(body)

  const markers = images
    .map(({ marker }) => marker)
    .filter((marker) => markerPositions(body, marker).length > 0)
  const mayBeInGallery = imageCount > 0 && markers.length === 0
  const { count, keys } = findImages(editor.body, body, mayBeInGallery)
  const titleMatches = title !== '' && title === canonicalText(spec.title)
  const textMatches = agreeAs(isMarkdown ? stripped : canonicalText)
  const imagesMatch = count >= imageCount && markers.length === 0
  return {
    ready: true,
    empty: !title && !canonicalText(body),
    filled: Boolean(title && canonicalText(body)),
    titleMatches,
    textMatches,
    textWithoutMarkersMatches: agreeAs(stripped),
    imagesMatch,
    matches: titleMatches && textMatches && imagesMatch,
    uploaded: count,
    uploadedCount: count,
    imageCount: count,
    external: 0,
    pending: markers.length > 0,
    failed: false,
    markers,
    imageKeys: imageCount > 0 ? keys.slice(0, imageCount) : keys,
  }
}

/** Nobody has written here or placed a picture. CSDN's editor opens with a text of its own. */
export function isUnwritten({ title, body }: Editor): boolean {
  if (readTitle(title)) return false
  const text = canonicalText(readBody(body))
  return text.includes(WELCOME_DOCUMENT) || (!text && !body.querySelector('img[src]'))
}

function readTitle(field: HTMLElement): string {
  return canonicalText(isTextField(field) ? field.value : shownText(field))
}

function readBody(field: HTMLElement): string {
  if (isTextField(field)) return field.value
  const copy = field.cloneNode(true) as HTMLElement
  for (const addition of all(copy, EDITOR_ADDITIONS)) addition.remove()
  // A paragraph that begins with a digit must not run into the number that ends a marker.
  for (const block of all(copy, 'p, div, li, br')) block.after('\n')
  return PLACEHOLDER.test(canonicalText(copy.textContent)) ? '' : copy.textContent
}

function findImages(body: HTMLElement, text: string, mayBeInGallery: boolean) {
  const placed = all<HTMLImageElement>(body, 'img')
    .filter((image) => image.complete && (image.naturalWidth > 0 || image.src))
    .map((image, index) => keyOf(image) || `ai-img-${index}`)
  const linked = [...text.matchAll(MARKDOWN_IMAGE)]
    .flatMap(([, address = '']) => (URL.canParse(address) ? [new URL(address)] : []))
    .map(({ origin, pathname }) => origin + pathname)
  const count = Math.max(placed.length, linked.length)
  if (count > 0 || !mayBeInGallery) return { count, keys: placed.length > 0 ? placed : linked }

  const gallery = all<HTMLImageElement>(document, GALLERY_IMAGES)
    .filter((image) => image.complete && image.naturalWidth > 0)
    .filter((image) => image.getBoundingClientRect().width >= 32)
    .filter((image) => !DECORATION.test(`${image.className} ${image.src}`))
    .map((image, index) => keyOf(image) || `ai-gallery-${index}`)
  return { count: gallery.length, keys: gallery }
}

/** An image's address without its query, except where only the query tells images apart. */
function keyOf({ currentSrc, src }: HTMLImageElement): string {
  const address = currentSrc || src
  if (!/^https?:/u.test(address) || !URL.canParse(address)) return address
  const { origin, hostname, pathname, search, searchParams } = new URL(address)
  const place = origin + pathname
  const isProxied = hostname === BAIJIAHAO.creatorHost && pathname === '/bjh/picproxy'
  if (isProxied && searchParams.get('param')) return place + search
  const picture =
    hostname === DAYU.creatorHost && pathname === '/dayu/image' && searchParams.get('p')
  return picture ? `${place}?p=${encodeURIComponent(picture)}` : place
}
