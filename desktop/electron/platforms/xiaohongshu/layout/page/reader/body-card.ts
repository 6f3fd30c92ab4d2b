import { isWellFormedText } from '#bridge/shapes.ts'
import { all, only } from '../../../../../page/elements.ts'
import { EDITOR_BODY } from '../../../shared/page/editor-selectors.ts'
import { shown } from '../../../shared/page/shown.ts'
import { must } from '../../../shared/refused.ts'
import {
  MAX_NATURAL_SIZE,
  XHS_LAYOUT_LIMITS as LIMITS,
  type ObservedImage,
  type TextItem,
} from '../../layout-contract.ts'
import { isBlank, unique, uniqueChild } from '../layout-elements.ts'
import {
  accountFor,
  isTextOrComment,
  mustHaveNoGeneratedContent,
  mustHaveNoStrayText,
  plainText,
  UNKNOWN_NODE,
  type Totals,
} from './painted-content.ts'

const BAD_IMAGE = 'image-structure'
/** The wrappers that themes are known to put around an item. Any other could hide content. */
const THEME_WRAPPED = [
  'div.node-wrapper-paragraph > div.layout.paragraph-container[data-dom-type="text"]',
  'div[contenteditable="false"] > div.img-container.count-1:is(.layout, .wrapmode-none)[data-dom-type="image"]',
].join()

type Item = TextItem | ObservedImage

export function readBodyCard(card: Element, pageNumber: Element, totals: Totals): Item[] {
  const content = unique(card, '.editor-content')
  const editor = unique(content, EDITOR_BODY)
  must(content && editor, 'body-ambiguous')
  const holder = content.parentElement
  const isInPlace = holder?.matches('.editor-item') && holder.parentElement === card
  must(
    unique(card, '.ProseMirror') && isInPlace && editor.parentElement === content,
    'body-structure',
  )
  must(shown(content) && shown(editor), 'card-hidden')
  accountFor(card, { context: 'body', read: [pageNumber, editor], totals })
  mustHaveNoStrayText(editor)
  return [...editor.children].map((item) => readItem(item, totals))
}

function readItem(item: Element, totals: Totals): Item {
  totals.items += 1
  must(totals.items <= LIMITS.items, 'layout-limit')
  must(item.hasAttribute('data-node-view-wrapper') && shown(item, { box: false }), UNKNOWN_NODE)
  const child = only([...item.children])
  const semantic =
    !item.hasAttribute('data-dom-type') && child?.matches(THEME_WRAPPED) ? child : item
  const type = semantic.getAttribute('data-dom-type')
  must(type === 'text' || type === 'image', UNKNOWN_NODE)
  return type === 'text' ? readText(item, semantic, totals) : readImage(item, semantic, totals)
}

function readText(item: Element, semantic: Element, totals: Totals): TextItem {
  const paragraph = uniqueChild(semantic, '[data-node-view-content][data-dom-type="paragraph"]')
  must(paragraph, 'body-structure')
  const text = paragraphText(paragraph)
  must(isWellFormedText(text, LIMITS.text - totals.text), 'layout-limit')
  totals.text += text.length
  must(isBlank(paragraph) || (shown(item) && shown(paragraph)), 'card-hidden')
  accountFor(item, { context: 'text', read: [paragraph], totals })
  return { kind: 'text', text }
}

/** The only element that a paragraph may hold is the break that keeps an empty one open. */
function paragraphText(paragraph: Element): string {
  const [lineBreak] = paragraph.children
  if (!lineBreak) return plainText(paragraph)
  const isEmptyParagraph =
    lineBreak.matches('br[class="ProseMirror-trailingBreak"]') &&
    lineBreak.attributes.length === 1 &&
    !lineBreak.hasChildNodes() &&
    isBlank(paragraph) &&
    [...paragraph.childNodes].every((node) => node === lineBreak || isTextOrComment(node))
  must(isEmptyParagraph, UNKNOWN_NODE)
  mustHaveNoGeneratedContent(paragraph)
  mustHaveNoGeneratedContent(lineBreak)
  return ''
}

function readImage(item: Element, semantic: Element, totals: Totals): ObservedImage {
  totals.images += 1
  must(totals.images <= LIMITS.images, 'layout-limit')
  must(item.matches('[contenteditable="false"]') && shown(item), BAD_IMAGE)
  const wrapper = uniqueChild(semantic, '[data-dom-type="img-wrapper"]')
  const frame = uniqueChild(wrapper, '.resizable-image-container')
  const image = only(all<HTMLImageElement>(item, 'img'))
  must(frame && image?.parentElement === frame && shown(image), BAD_IMAGE)
  must(image.matches('[data-dom-type="img"].resizable-image'), BAD_IMAGE)
  const [description, second] = all(frame, '[data-dom-type="desc"]')
  const isEmptySpan = (found: Element) =>
    found.tagName === 'SPAN' && found.parentElement === frame && isBlank(found)
  must(!second && (!description || isEmptySpan(description)), BAD_IMAGE)
  mustHaveNoGeneratedContent(image)
  accountFor(item, { context: 'image', read: [image, description], totals })

  const { src, currentSrc, complete, naturalWidth, naturalHeight } = image
  const isObservable =
    [src, currentSrc].every((address) => isWellFormedText(address, LIMITS.imageUrl)) &&
    Math.max(naturalWidth, naturalHeight) <= MAX_NATURAL_SIZE
  must(isObservable, 'image-observation')
  const srcset = Boolean(image.getAttribute('srcset'))
  return { kind: 'image', src, currentSrc, complete, naturalWidth, naturalHeight, srcset }
}
