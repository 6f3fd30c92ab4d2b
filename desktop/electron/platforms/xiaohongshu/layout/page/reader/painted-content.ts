/** Proves that a card paints nothing besides what was read from it. */
import { all, isLeaf } from '../../../../../page/elements.ts'
import { shown } from '../../../shared/page/shown.ts'
import { must } from '../../../shared/refused.ts'
import { isBlank } from '../layout-elements.ts'

export const MAX_ELEMENTS = 30_000
export const UNKNOWN_NODE = 'unknown-semantic-node'

const MAX_VISITS = 4 * MAX_ELEMENTS
const MAX_SHAPES = 128
const NO_CONTENT = ['', 'none', 'normal']
const SHAPES = ['svg', 'g', 'rect', 'path']
/** What the cover keeps, empty, after its summary and its reading time were switched off. */
const EMPTY_SHELLS =
  'div.text[data-dom-type="summary"]:is(.summary, .summary *), div.no-img-reading-stats[data-dom-type="stats"]'
const OWN_TYPES = { cover: [], body: [], text: ['text'], image: ['image', 'img-wrapper', 'desc'] }

type Context = keyof typeof OWN_TYPES

/** What one read has used of its limits. */
export type Totals = Record<'visits' | 'items' | 'text' | 'images', number>

/** The root must be displayed. ARIA hiding and inertness hide no pixels, so they excuse nothing here. */
export function accountFor(
  root: Element,
  { context, read, totals }: { context: Context; read: (Node | undefined)[]; totals: Totals },
): void {
  const extra = context === 'cover' ? 'cover-extra-content' : UNKNOWN_NODE

  function visit(node: Node, parentIsInvisible: boolean): void {
    totals.visits += 1
    must(totals.visits <= MAX_VISITS, 'layout-limit')
    if (read.includes(node) || node instanceof Comment) return
    if (node instanceof Text) return must(parentIsInvisible || isBlank(node), extra)
    must(node instanceof Element, UNKNOWN_NODE)
    const style = getComputedStyle(node)
    if (isUndisplayed(style)) return
    // An invisible parent may hold a visible child.
    if (!isInvisible(style) && isHarmlessWhole(node)) return
    for (const child of node.childNodes) visit(child, isInvisible(style))
  }

  /** False for a mere wrapper, whose children are still to be looked at. */
  function isHarmlessWhole(element: Element): boolean {
    if (context === 'image' && element.localName === 'template') return true
    mustHaveNoGeneratedContent(element)
    if (context === 'cover' && element.matches('svg:is(.bg, .icon, .img)')) {
      const parts = [element, ...all(element, '*')]
      must(parts.length <= MAX_SHAPES && parts.every(isPlainShape) && isBlank(element), extra)
      return true
    }
    must(element.tagName === 'DIV' || element.tagName === 'SPAN', extra)
    if (
      context === 'cover' &&
      element.matches(EMPTY_SHELLS) &&
      isLeaf(element) &&
      isBlank(element)
    ) {
      return true
    }
    const type = element.getAttribute('data-dom-type')
    must(type === null || OWN_TYPES[context].some((own) => own === type), UNKNOWN_NODE)
    return false
  }

  visit(root, false)
}

/** The text of an element that holds nothing else. */
export function plainText(element: Element): string {
  must([...element.childNodes].every(isTextOrComment), UNKNOWN_NODE)
  if (shown(element, { box: false })) mustHaveNoGeneratedContent(element)
  return element.textContent
}

export function isTextOrComment(node: Node): boolean {
  return node instanceof Text || node instanceof Comment
}

export function mustHaveNoStrayText(element: Element): void {
  const isStray = (node: Node) => node instanceof Text && !isBlank(node)
  must(![...element.childNodes].some(isStray), UNKNOWN_NODE)
}

export function mustHaveNoGeneratedContent(element: Element): void {
  const isEmpty = ({ content }: CSSStyleDeclaration) =>
    [...NO_CONTENT, '""', "''"].includes(content)
  must(NO_CONTENT.includes(getComputedStyle(element).backgroundImage), UNKNOWN_NODE)
  must(pseudoStyles(element).every(isEmpty), UNKNOWN_NODE)
}

/** For an element whose parent is displayed. No size and a place off the screen prove nothing. */
export function paintsNothing(element: Element): boolean {
  const style = getComputedStyle(element)
  if (isUndisplayed(style)) return true
  const isUnpainted = (pseudo: CSSStyleDeclaration) =>
    NO_CONTENT.includes(pseudo.content) || isUndisplayed(pseudo) || isInvisible(pseudo)
  return (
    isInvisible(style) &&
    pseudoStyles(element).every(isUnpainted) &&
    [...element.children].every(paintsNothing)
  )
}

function isPlainShape(element: Element): boolean {
  const refersOut = (name: string) => /url\s*\(/iu.test(element.getAttribute(name) ?? '')
  return (
    SHAPES.includes(element.localName) &&
    !['href', 'xlink:href'].some((name) => element.hasAttribute(name)) &&
    !['fill', 'stroke', 'style'].some(refersOut)
  )
}

function pseudoStyles(element: Element): CSSStyleDeclaration[] {
  return ['::before', '::after'].map((pseudo) => getComputedStyle(element, pseudo))
}

/** With all that lies in it. */
function isUndisplayed({ display, opacity }: CSSStyleDeclaration): boolean {
  return display === 'none' || opacity === '0'
}

function isInvisible({ visibility }: CSSStyleDeclaration): boolean {
  return visibility === 'hidden' || visibility === 'collapse'
}
