import {
  parseHtml,
  replaceElements,
  tagSet,
  textContent,
  type HtmlElement,
  type HtmlNode,
} from '../../../publishing/content/inert-html.ts'
import { breakInnerBlocks } from '../../../publishing/content/inner-lines.ts'

const WRAPPERS = tagSet('figure div article section')

/** A note's description takes no markup: blocks are set apart by an empty line, and lists by signs. */
export function douyinCaptionFromHtml(html: string, images: readonly { marker: string }[]): string {
  const markers = new Set(images.map(({ marker }) => marker))
  const body = parseHtml(html)
  replaceElements(body, (element) =>
    element.tag === 'p' && markers.has(textContent(element).trim()) ? [] : undefined,
  )
  breakInnerBlocks(body)
  return body.children.flatMap(blocksOf).filter(Boolean).join('\n\n')
}

function blocksOf(node: HtmlNode): string[] {
  if (node.kind !== 'element' || node.tag === 'pre') return [textContent(node).trim()]
  if (WRAPPERS.has(node.tag)) return node.children.flatMap(blocksOf)
  return [node.tag === 'ul' || node.tag === 'ol' ? listText(node) : blockText(node)]
}

function listText({ tag, children }: HtmlElement): string {
  let count = 0
  const lines = children.flatMap((node) => {
    // Some sources put a list right into a list, between its items.
    if (node.kind !== 'element' || node.tag !== 'li') return blocksOf(node)
    count += 1
    const text = blockText(node)
    return text && `${tag === 'ol' ? `${count}.` : '•'} ${text}`
  })
  return lines.filter(Boolean).join('\n')
}

function blockText(node: HtmlNode): string {
  const lines = inlineText(node).split('\n')
  return lines
    .map((line) => line.trimEnd())
    .join('\n')
    .trim()
}

function inlineText(node: HtmlNode): string {
  if (node.kind !== 'element') return textContent(node).replaceAll(/\s+/gu, ' ')
  return node.tag === 'br' ? '\n' : node.children.map(inlineText).join('')
}
