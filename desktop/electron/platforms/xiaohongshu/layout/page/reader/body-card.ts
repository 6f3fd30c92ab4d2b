/*
 * Reads the body editor of a layout card into text and image items in document order, and refuses
 * the card when its structure is not one known here. readBodyCard finds the one editor and has the
 * rest of the card accounted for, then readItem sends each child to readText or readImage. They
 * all add to the same totals object, so the limits apply to the running sum and not to one item.
 * Nothing unknown is skipped: it refuses through must.
 */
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
  UNKNOWN_NODE,
  type Totals,
} from './painted-content.ts'

const BAD_IMAGE = 'image-structure'
/** The wrappers that themes are known to put around an item. Any other could hide content. */
const THEME_WRAPPED = [
  'div.node-wrapper-paragraph > div.layout.paragraph-container[data-dom-type="text"]',
  'div[contenteditable="false"] > div.img-container.count-1:is(.layout, .wrapmode-none)[data-dom-type="image"]',
].join()

/** What the editor draws for bold, italic, underlined, struck, coded, coloured and linked text. */
const MARKS = 'strong, b, em, i, u, s, code, span, a'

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
  // The editor counts as read here because readItem has each of its items accounted for
  // separately.
  accountFor(card, { context: 'body', read: [pageNumber, editor], totals })
  mustHaveNoStrayText(editor)
  return [...editor.children].map((item) => readItem(item, totals))
}

function readItem(item: Element, totals: Totals): Item {
  totals.items += 1
  must(totals.items <= LIMITS.items, 'layout-limit')
  must(item.hasAttribute('data-node-view-wrapper') && shown(item, { box: false }), UNKNOWN_NODE)
  const child = only([...item.children])
  // The child is taken only when the item has no data-dom-type of its own and the pair matches a
  // known wrapping; otherwise the item itself must say what it is.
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
  // Measured against what earlier items left over: were the limit 1000 with 900 already counted,
  // this paragraph could have 100.
  must(isWellFormedText(text, LIMITS.text - totals.text), 'layout-limit')
  totals.text += text.length
  // A blank paragraph may lack a visible box; one with text must be shown, and so must its item.
  must(isBlank(paragraph) || (shown(item) && shown(paragraph)), 'card-hidden')
  accountFor(item, { context: 'text', read: [paragraph], totals })
  return { kind: 'text', text }
}

/** An empty paragraph holds nothing but the break that keeps it open. */
function paragraphText(paragraph: Element): string {
  const [lineBreak, another] = paragraph.children
  // Exactly one child element, a trailing break, and no text beside it give an empty string.
  // Anything else is read piece by piece.
  const isKeptOpen = lineBreak && !another && isBlank(paragraph) && isTrailingBreak(lineBreak)
  if (!isKeptOpen) return markedText(paragraph)
  must(
    [...paragraph.childNodes].every((node) => node === lineBreak || isTextOrComment(node)),
    UNKNOWN_NODE,
  )
  mustHaveNoGeneratedContent(paragraph)
  mustHaveNoGeneratedContent(lineBreak)
  return ''
}

/** The text with its line breaks, where nothing but the editor's own marks stands around parts of it. */
function markedText(element: Element): string {
  const isDrawn = shown(element, { box: false })
  if (isDrawn) mustHaveNoGeneratedContent(element)
  // Pieces keep document order: 甲, a bold 乙, a br and 丙 give 甲乙, a line break and 丙. A trailing
  // break adds nothing, and an element that is neither br nor one of the marks refuses the card.
  const pieces = [...element.childNodes].map((node) => {
    if (isTextOrComment(node)) return node instanceof Text ? node.data : ''
    must(node instanceof Element && isDrawn && shown(node, { box: false }), UNKNOWN_NODE)
    if (node.localName !== 'br') {
      must(node.matches(MARKS), UNKNOWN_NODE)
      return markedText(node)
    }
    mustHaveNoGeneratedContent(node)
    must(!node.hasChildNodes(), UNKNOWN_NODE)
    return isTrailingBreak(node) ? '' : '\n'
  })
  return pieces.join('')
}

function isTrailingBreak(element: Element): boolean {
  // A br with any further attribute is no trailing break, and is read as a line break in the text.
  return element.matches('br[class="ProseMirror-trailingBreak"]') && element.attributes.length === 1
}

function readImage(item: Element, semantic: Element, totals: Totals): ObservedImage {
  totals.images += 1
  must(totals.images <= LIMITS.images, 'layout-limit')
  must(item.matches('[contenteditable="false"]') && shown(item), BAD_IMAGE)
  const wrapper = uniqueChild(semantic, '[data-dom-type="img-wrapper"]')
  const frame = uniqueChild(wrapper, '.resizable-image-container')
  // Searched in the whole item, so a second img refuses even when it stands outside the frame.
  const image = only(all<HTMLImageElement>(item, 'img'))
  must(frame && image?.parentElement === frame && shown(image), BAD_IMAGE)
  must(image.matches('[data-dom-type="img"].resizable-image'), BAD_IMAGE)
  // The description may be missing, but if there is one it must be a single blank SPAN directly in
  // the frame.
  const [description, second] = all(frame, '[data-dom-type="desc"]')
  const isEmptySpan = (found: Element) =>
    found.tagName === 'SPAN' && found.parentElement === frame && isBlank(found)
  must(!second && (!description || isEmptySpan(description)), BAD_IMAGE)
  mustHaveNoGeneratedContent(image)
  accountFor(item, { context: 'image', read: [image, description], totals })

  const { src, currentSrc, complete, naturalWidth, naturalHeight } = image
  // Sizes have only an upper limit: 0 passes, and complete is handed on as seen, so whether the
  // image has loaded is not decided here.
  const isObservable =
    [src, currentSrc].every((address) => isWellFormedText(address, LIMITS.imageUrl)) &&
    Math.max(naturalWidth, naturalHeight) <= MAX_NATURAL_SIZE
  must(isObservable, 'image-observation')
  // An empty srcset counts as none.
  const srcset = Boolean(image.getAttribute('srcset'))
  return { kind: 'image', src, currentSrc, complete, naturalWidth, naturalHeight, srcset }
}
