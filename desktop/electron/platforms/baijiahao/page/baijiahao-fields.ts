import { EDITABLE, fieldText } from '../../../page/editing.ts'
import { all, isLeaf, readableDocument } from '../../../page/elements.ts'
import { attributeText, canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { sourceOf } from '../../kit/page/images.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { DraftRules } from '../../kit/staged/page/staged-draft.ts'
import { pathKey, uploadedAddress } from '../../kit/staged/page/upload-areas.ts'
import { BAIJIAHAO_ORIGIN } from '../baijiahao-addresses.ts'

const HINTS = ['placeholder', 'data-placeholder', 'aria-placeholder', 'aria-label', 'class', 'id']
const LEXICAL_TITLE = `[data-testid="news-title-input"] ${EDITABLE}[data-lexical-editor="true"]`
const BOXED_TITLE = `.input-container > .input-box div${EDITABLE}`
const ASSISTANT_PANELS = '[class*="aiHelper"],[class*="floatInputWrap"],[class*="sceneWrap"]'
const ASSISTANT_WORDS =
  /输入关键词|事件观点|一键生成|AI助手|智能创作|热点灵感|素材推荐|检测建议|最新热点|查热点|创作搭子|作品数据|数据分析|当前正在分析|联网搜索/u

const FRAME_BODY = `body.view.news-editor-pc${EDITABLE}`
const IMAGE_TOOL = 'span.bjh-image-helper.bjh-clear-at-out-put[contenteditable="false"]'
const CAPTION = 'p.bjh-image-caption.ue_t[data-bjh-caption-for]'
const MAX_HINT_LENGTH = 40
const CAPTION_HINT = '请点击输入图片描述（最多18字）'

export const BAIJIAHAO_DRAFT: DraftRules = {
  fields,
  textOf,
  imageKey,
  uploadSigns: { busy: '[role=progressbar],[class*=uploading]' },
  settleMs: 1800,
}

/** The first title field and the first body, as far as the page has them. */
export function firstFields(): HTMLElement[] {
  const { titles, bodies } = fields()
  return [...titles.slice(0, 1), ...bodies.slice(0, 1)]
}

function fields() {
  const candidates = (selector: string) =>
    allVisible(document, selector, SHOWN).filter((field) => !isAssistant(field))
  const inPage = candidates(`.ProseMirror,${EDITABLE}`).filter((field) => !isTitleLike(field))
  const inFrames = allVisible<HTMLIFrameElement>(
    document,
    '#ueditor iframe,iframe[id^="ueditor_"]',
    SHOWN,
  )
    .flatMap((frame) => readableDocument(frame)?.body ?? [])
    .filter((body) => body.matches(EDITABLE) && isVisible(body, SHOWN) && !isAssistant(body))
  const bodies = [...inPage, ...inFrames]
  const others = bodies.filter((body) => inFrames.includes(body) || !namesAssistant(body))
  return {
    titles: candidates(`${EDITABLE},textarea,input`).filter(isTitleLike),
    // An article may speak of 数据分析 itself. Such words tell only which of several fields is no body.
    bodies: others.length > 0 ? others : bodies,
  }
}

/** Some assistants are named by nothing but the few words that wait in their field. */
function namesAssistant(field: HTMLElement): boolean {
  const text = canonicalText(fieldText(field))
  return text.length <= MAX_HINT_LENGTH && ASSISTANT_WORDS.test(text)
}

function isTitleLike(field: HTMLElement): boolean {
  if (field.matches(LEXICAL_TITLE)) return true
  const hint = hintOf(field)
  return !/正文|封面/u.test(hint) && (field.matches(BOXED_TITLE) || /title|标题|\/64/iu.test(hint))
}

/** What is written in a field says nothing about the field: an article may well be about 数据分析. */
function isAssistant(field: HTMLElement): boolean {
  if (field.closest(ASSISTANT_PANELS)) return true
  const beside = [...(field.parentElement?.childNodes ?? [])].filter((node) => node !== field)
  const around = beside.map(({ textContent }) => textContent).join('')
  return ASSISTANT_WORDS.test(canonicalText(hintOf(field) + around.slice(0, 200)))
}

function hintOf(field: HTMLElement): string {
  return `${attributeText(field, HINTS)} ${field.parentElement?.className ?? ''}`
}

/** Without the tools and the empty captions that the editor puts beside each picture. */
function textOf(field: HTMLElement): string {
  if (!field.matches(FRAME_BODY)) return fieldText(field)
  // An inert document loads none of the copied images.
  const copy = document.implementation.createHTMLDocument().importNode(field, true)
  const decorations = [
    ...all(copy, IMAGE_TOOL).filter(isImageTool),
    ...all(copy, CAPTION).filter(isEmptyCaption),
  ]
  for (const decoration of decorations) decoration.remove()
  return copy.textContent
}

function isImageTool(tool: HTMLElement): boolean {
  return (
    isImageContainer(tool.parentElement) &&
    wordsOf(tool) === '编辑搜图' &&
    !tool.querySelector('img,input,textarea')
  )
}

function isEmptyCaption(caption: HTMLElement): boolean {
  const container = caption.previousElementSibling
  return (
    isLeaf(caption) &&
    wordsOf(caption) === CAPTION_HINT &&
    caption.dataset.bjhCaptionText === CAPTION_HINT &&
    isImageContainer(container) &&
    container?.getAttribute('data-bjh-caption-id') === caption.dataset.bjhCaptionFor
  )
}

function isImageContainer(element: Element | null): boolean {
  if (!element?.matches('p.bjh-image-container[data-bjh-caption-id]')) return false
  const [image, another] = all(element, 'img')
  return image?.dataset.bjhType === 'IMG' && !another
}

/** All pictures of the platform's proxy share one path. */
function imageKey(image: HTMLImageElement): string {
  const key = pathKey(image)
  const url = uploadedAddress(sourceOf(image))
  if (!url || key !== `${BAIJIAHAO_ORIGIN}/bjh/picproxy`) return key
  const [name, another] = url.searchParams.getAll('param')
  return name && another === undefined ? key + url.search : ''
}
