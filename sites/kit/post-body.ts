import { parseFragment, type DefaultTreeAdapterTypes } from 'parse5'

type Node = DefaultTreeAdapterTypes.ChildNode
type TextKind = 'paragraph' | 'heading' | 'list' | 'quote' | 'code'

export type Block = { kind: TextKind; text: string } | { kind: 'image'; image: string }

export type Format =
  | { kind: 'bold' | 'italic'; text: string }
  | { kind: 'link'; text: string; href: string }

export interface PostBody {
  /** In reading order, without empty ones. Each item of a list is one. */
  blocks: Block[]
  /** The text of the blocks, a line for each. */
  text: string
  formats: Format[]
  images: string[]
}

const BLOCK_KINDS: [tags: RegExp, kind: TextKind][] = [
  [/^h[1-6]$/u, 'heading'],
  [/^li$/u, 'list'],
  [/^blockquote$/u, 'quote'],
  [/^pre$/u, 'code'],
  [/^(p|div|figure|figcaption)$/u, 'paragraph'],
]

/** What a reader finds in a post's HTML. `identify` names an image by its address. */
export function readBody(html: string, identify: (address: string) => string): PostBody {
  const blocks: Block[] = []
  const formats: Format[] = []
  let line = ''

  function endLine(kind: TextKind): void {
    if (line.trim()) blocks.push({ kind, text: line.trim() })
    line = ''
  }

  function read(node: Node, around: TextKind): void {
    if (!('tagName' in node) || node.tagName === 'br') {
      line += textOf(node)
      return
    }
    if (node.tagName === 'img') {
      endLine(around)
      blocks.push({ kind: 'image', image: identify(attribute(node, 'src')) })
      return
    }
    formats.push(...formatsOf(node))
    const own = BLOCK_KINDS.find(([tags]) => tags.test(node.tagName))?.[1]
    // A paragraph inside a quote or an item is part of that.
    const kind = own && own !== 'paragraph' ? own : around
    if (own) endLine(around)
    for (const child of node.childNodes) read(child, kind)
    if (own) endLine(kind)
  }

  for (const node of parseFragment(html).childNodes) read(node, 'paragraph')
  endLine('paragraph')
  return {
    blocks,
    text: blocks.flatMap((block) => (block.kind === 'image' ? [] : block.text)).join('\n'),
    formats,
    images: blocks.flatMap((block) => (block.kind === 'image' ? block.image : [])),
  }
}

function formatsOf(element: DefaultTreeAdapterTypes.Element): Format[] {
  const { tagName } = element
  if (tagName === 'strong' || tagName === 'b') return [{ kind: 'bold', text: textOf(element) }]
  if (tagName === 'em' || tagName === 'i') return [{ kind: 'italic', text: textOf(element) }]
  if (tagName !== 'a') return []
  return [{ kind: 'link', text: textOf(element), href: attribute(element, 'href') }]
}

function textOf(node: Node): string {
  if ('value' in node) return node.value
  if (node.nodeName === 'br') return '\n'
  return 'childNodes' in node ? node.childNodes.map(textOf).join('') : ''
}

function attribute({ attrs }: DefaultTreeAdapterTypes.Element, wanted: string): string {
  return attrs.find(({ name }) => name === wanted)?.value ?? ''
}
