import {
  parseHtml,
  tagSet,
  textContent,
  type HtmlElement,
  type HtmlNode,
} from '../../publishing/content/inert-html.ts'
import { isMarker } from '../../page/markers.ts'

const CONTAINERS = tagSet('figure div article section')
const FENCE = '```'

/** Prepared HTML for an editor that takes Markdown. Markup that has no form there leaves its text. */
export function csdnMarkdownFromHtml(html: string): string {
  return blocksIn(parseHtml(html)).join('\n\n')
}

function blocksIn(parent: HtmlElement): string[] {
  return parent.children
    .flatMap((node) =>
      node.kind === 'element' && CONTAINERS.has(node.tag) ? blocksIn(node) : blockOf(node),
    )
    .filter((block) => block !== '')
}

function blockOf(node: HtmlNode): string {
  if (node.kind !== 'element') return escapeTags(textContent(node).trim())
  const { tag } = node
  if (tag === 'hr') return '---'
  if (tag === 'ul' || tag === 'ol') return listBlock(node)
  if (tag === 'pre') {
    const code = textContent(node).replace(/\n+$/u, '')
    return code.trim() && `${FENCE}\n${code}\n${FENCE}`
  }
  const text = inlineText(node)
  if (!text) return ''
  if (/^h[1-6]$/u.test(tag)) return `${'#'.repeat(Number(tag[1]))} ${text}`
  return tag === 'blockquote' ? `> ${text.replaceAll('\n', '\n> ')}` : text
}

function listBlock(list: HtmlElement): string {
  return list.children
    .filter((node): node is HtmlElement => node.kind === 'element' && node.tag === 'li')
    .map((item, index) => `${list.tag === 'ol' ? `${index + 1}.` : '-'} ${inlineText(item)}`)
    .filter((item) => item.trim().length > 2)
    .join('\n')
}

function inlineText(element: HtmlElement): string {
  return inlinePieces(element, false)
    .replaceAll(/[ \t]+\n/gu, '\n')
    .trim()
}

function inlinePieces({ children }: HtmlElement, inCode: boolean): string {
  return children.map((node) => inlinePiece(node, inCode)).join('')
}

function inlinePiece(node: HtmlNode, inCode: boolean): string {
  if (node.kind !== 'element') {
    const text = textContent(node).replaceAll(/\s+/gu, ' ')
    return inCode ? text : escapeTags(text)
  }
  const content = inlinePieces(node, inCode || node.tag === 'code')
  const core = content.trim()
  const href = node.attributes.get('href')
  switch (node.tag) {
    case 'br':
      return '\n'
    case 'strong':
    case 'b':
      return core ? `**${core}**` : content
    case 'em':
    case 'i':
      return core ? `*${core}*` : content
    case 'code':
      return `\`${core}\``
    case 'a':
      return href ? `[${core}](${href})` : content
    default:
      // A marker ends in a number, which digits right behind it would make another.
      return node.tag === 'p' && isMarker(content) ? `${content} ` : content
  }
}

/** Markdown takes `List<String>` for markup, and the post would show only "List". */
function escapeTags(text: string): string {
  return text.replaceAll(/<(?=[a-z/!?])/giu, '&lt;')
}
