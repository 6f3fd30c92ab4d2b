/** HTML as a plain tree, parsed as browsers parse it. Nothing in it runs, loads or is styled. */
import { defaultTreeAdapter, type DefaultTreeAdapterTypes } from 'parse5'
import { parseBounded } from './bounded-parser.ts'

export interface HtmlElement {
  kind: 'element'
  tag: string
  attributes: Map<string, string>
  children: HtmlNode[]
}

export type HtmlNode = HtmlElement | { kind: 'text' | 'comment'; text: string }

const VOID_TAGS = tagSet('area base br col embed hr img input link meta source track wbr')
export const BLOCK_TAGS = tagSet(
  'article blockquote div figcaption figure h1 h2 h3 h4 h5 h6 hr li ol p pre ul',
)

/** A container that holds what the source describes. It is shallow enough for any walk. */
export function parseHtml(source: string): HtmlElement {
  return plainElement(parseBounded(source), 'div')
}

export function createElement(tag: string, ...children: (HtmlNode | string)[]): HtmlElement {
  return {
    kind: 'element',
    tag,
    attributes: new Map(),
    children: children.map((child) =>
      typeof child === 'string' ? { kind: 'text', text: child } : child,
    ),
  }
}

export function tagSet(tags: string): ReadonlySet<string> {
  return new Set(tags.split(' '))
}

/** The elements below the root in document order: all, or those with one of the tags. */
export function findElements(root: HtmlElement, ...tags: string[]): HtmlElement[] {
  const found: HtmlElement[] = []
  const visit = (node: HtmlNode): void => {
    if (node.kind !== 'element') return
    if (tags.length === 0 || tags.includes(node.tag)) found.push(node)
    node.children.forEach(visit)
  }
  root.children.forEach(visit)
  return found
}

/**
 * Offers every element below the root in document order. A list takes its place, and the elements
 * inside that list's members are offered next; undefined leaves it where it is.
 */
export function replaceElements(
  root: HtmlElement,
  replacement: (element: HtmlElement, parent: HtmlElement) => HtmlNode[] | undefined,
): void {
  root.children = root.children.flatMap((child) => {
    if (child.kind !== 'element') return child
    const nodes = replacement(child, root) ?? [child]
    for (const node of nodes) if (node.kind === 'element') replaceElements(node, replacement)
    return nodes
  })
}

export function textContent(node: HtmlNode): string {
  if (node.kind === 'element') return node.children.map(textContent).join('')
  return node.kind === 'text' ? node.text : ''
}

/** The text as it reads: each block on a line of its own, white space folded outside of `pre`. */
export function innerText(root: HtmlElement): string {
  const lines: string[] = []
  let line = ''
  const endLine = (always = false): void => {
    const text = line.replaceAll(/[ \t\n\f\r]+/gu, ' ').replaceAll(/^ | $/gu, '')
    if (text || always) lines.push(text)
    line = ''
  }
  const visit = (node: HtmlNode): void => {
    if (node.kind !== 'element') {
      line += textContent(node)
    } else if (node.tag === 'br') {
      endLine(true)
    } else if (node.tag === 'pre') {
      endLine()
      lines.push(preformattedText(node).replace(/\n$/u, ''))
    } else {
      if (BLOCK_TAGS.has(node.tag)) endLine()
      node.children.forEach(visit)
      if (BLOCK_TAGS.has(node.tag)) endLine()
    }
  }
  root.children.forEach(visit)
  endLine()
  return lines.join('\n')
}

/** The markup of an element's children. Meant for cleaned trees, which hold no scripts or styles. */
export function innerHtml(root: HtmlElement): string {
  return root.children.map(outerHtml).join('')
}

function outerHtml(node: HtmlNode): string {
  if (node.kind !== 'element') {
    return node.kind === 'text' ? escapeMarkup(node.text) : `<!--${node.text}-->`
  }
  const attributes = [...node.attributes].map(
    ([name, value]) => ` ${name}="${escapeMarkup(value).replaceAll('"', '&quot;')}"`,
  )
  const start = `<${node.tag}${attributes.join('')}>`
  return VOID_TAGS.has(node.tag) ? start : `${start}${innerHtml(node)}</${node.tag}>`
}

function escapeMarkup(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\u00A0', '&nbsp;')
}

/** All text as it is written, with each `br` as a line break. */
export function preformattedText(node: HtmlNode): string {
  if (node.kind !== 'element') return textContent(node)
  return node.tag === 'br' ? '\n' : node.children.map(preformattedText).join('')
}

function plainElement(parsed: DefaultTreeAdapterTypes.Element, tag = parsed.tagName): HtmlElement {
  const element = createElement(tag.toLowerCase())
  for (const { name, value } of parsed.attrs) element.attributes.set(name, value)
  for (const child of parsed.childNodes) {
    if (defaultTreeAdapter.isElementNode(child)) {
      element.children.push(plainElement(child))
    } else if (defaultTreeAdapter.isTextNode(child)) {
      element.children.push({ kind: 'text', text: child.value })
    } else if (defaultTreeAdapter.isCommentNode(child)) {
      element.children.push({ kind: 'comment', text: child.data })
    }
  }
  return element
}
