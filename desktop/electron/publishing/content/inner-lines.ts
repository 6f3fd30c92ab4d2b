import {
  BLOCK_TAGS,
  createElement,
  preformattedText,
  tagSet,
  textContent,
  type HtmlElement,
  type HtmlNode,
} from './inert-html.ts'

const CONTAINERS = tagSet('article div figure ol section ul')

/**
 * Plain texts, and editors whose blocks hold no others, would run the paragraphs of a quote or of an
 * item together. Here they become its lines.
 */
export function breakInnerBlocks(body: HtmlElement): void {
  for (const child of body.children) {
    if (child.kind !== 'element' || child.tag === 'pre') continue
    if (CONTAINERS.has(child.tag)) breakInnerBlocks(child)
    else child.children = linesIn(child)
  }
}

function linesIn(parent: HtmlElement): HtmlNode[] {
  const nodes: HtmlNode[] = []
  let hasText = false
  let isApart = false
  for (const child of parent.children) {
    const isBlock = child.kind === 'element' && BLOCK_TAGS.has(child.tag)
    const isBlank = !textContent(child).trim()
    isApart ||= isBlock
    if (isApart && isBlank) continue
    if (isApart && hasText && !isBreak(nodes.at(-1))) nodes.push(createElement('br'))
    if (child.kind !== 'element') nodes.push(child)
    else if (child.tag === 'pre') nodes.push(...codeLines(child))
    else if (isBlock) nodes.push(...linesIn(child))
    else nodes.push({ ...child, children: linesIn(child) })
    hasText ||= !isBlank
    isApart = isBlock
  }
  return nodes
}

function codeLines(code: HtmlElement): HtmlNode[] {
  const lines = preformattedText(code).trimEnd().split('\n')
  return lines.flatMap((line, index) => [...(index > 0 ? [createElement('br')] : []), text(line)])
}

const text = (value: string): HtmlNode => ({ kind: 'text', text: value })

const isBreak = (node: HtmlNode | undefined) => node?.kind === 'element' && node.tag === 'br'
