import { escapeHtml } from '../../kit/escape-html.ts'
import { hasVariant } from '../../kit/page/editor-kit.ts'
import { make } from '../../kit/page/widgets.ts'
import { textOfInline, type CardNode, type InlineNode } from './note-contract.ts'

export const PLAIN_TEMPLATE = '优雅几何'
export const DECORATED_TEMPLATE = '清新简约'
export const COVERLESS_TEMPLATE = '轻感明快'
const TITLE_LINE_LENGTH = 8
const IMAGE_LINES = 6
const LINE_LENGTH = 16

export interface Layout {
  title: string
  template: string
  hasCoverImage: boolean
  /** By the label of its switch; empty while that is off. */
  coverTexts: Record<string, string>
  cards: CardNode[][]
}

export function paginate(source: CardNode[], linesOfCard: number): CardNode[][] {
  const cards: CardNode[][] = []
  let room = 0
  const put = (node: CardNode, lines: number) => {
    if (lines > room) {
      cards.push([])
      room = linesOfCard
    }
    cards.at(-1)?.push(node)
    room -= lines
  }
  for (const node of withTroubles(source)) {
    if (node.type === 'image') {
      put(node, IMAGE_LINES)
      continue
    }
    // A paragraph fills what is left of a card and goes on in the next.
    for (let rest = node.content; rest.length > 0;) {
      const taken = firstLines(rest, (room || linesOfCard) * LINE_LENGTH)
      put(
        { type: 'paragraph', content: taken },
        Math.ceil(textOfInline(taken).length / LINE_LENGTH),
      )
      rest = afterLength(rest, textOfInline(taken).length)
    }
  }
  return cards
}

function firstLines(nodes: InlineNode[], length: number): InlineNode[] {
  const taken: InlineNode[] = []
  for (const node of nodes) {
    if (length <= 0) break
    if (node.type !== 'text') {
      taken.push(node)
      length -= 1
      continue
    }
    let text = node.text.slice(0, length)
    // Never between the halves of a character.
    if (text.length < node.text.length && /[\uD800-\uDBFF]$/.test(text)) text = text.slice(0, -1)
    if (text) taken.push({ ...node, text })
    length -= node.text.length
  }
  return taken
}

function afterLength(nodes: InlineNode[], length: number): InlineNode[] {
  const rest: InlineNode[] = []
  for (const node of nodes) {
    const own = node.type === 'text' ? node.text.length : 1
    if (length >= own) length -= own
    else {
      rest.push(node.type === 'text' ? { ...node, text: node.text.slice(length) } : node)
      length = 0
    }
  }
  return rest
}

function withTroubles(nodes: CardNode[]): CardNode[] {
  const images = nodes.filter(({ type }) => type === 'image')
  if (hasVariant('image-dropped')) return nodes.filter((node) => node !== images.at(-1))
  if (hasVariant('images-swapped')) {
    return nodes.map((node) => (node.type === 'image' && images.pop()) || node)
  }
  if (!hasVariant('paragraph-changed')) return nodes
  const first = nodes.find((node) => node.type === 'paragraph')
  const addition: InlineNode = { type: 'text', text: '（精选）' }
  return nodes.map((node) =>
    node === first ? { ...node, content: [...node.content, addition] } : node,
  )
}

/** What the editor's wrapper holds. */
export function drawCards(layout: Layout): HTMLElement[] {
  const hasCover = layout.template !== COVERLESS_TEMPLATE
  const total = layout.cards.length + Number(hasCover)
  const page = (number: number) => `<div class="card-page">${number}/${total}</div>`
  const inlineTitle = `<div data-dom-type="articleTitle">${escapeHtml(layout.title)}</div>`
  const bodies = layout.cards.map(
    (nodes, index) => `<div class="card-outer-container">${page(index + 1 + Number(hasCover))}
      <div class="editor-item"><div class="editor-content">
        <div class="tiptap ProseMirror" contenteditable="true">${!hasCover && index === 0 ? inlineTitle : ''}${nodes.map(item).join('')}</div>
      </div></div>
    </div>`,
  )
  const first = hasCover
    ? `<div class="cover-outer-container">${page(1)}${cover(layout)}</div>`
    : ''
  return [
    make(`<div class="editor-container"><div class="editor-cards-container">
      <div class="editor-cards-wrapper">${first}${bodies.join('')}</div>
    </div></div>`),
    make(`<div class="slider-pagination"><div class="desc muted">共${total}张</div></div>`),
  ]
}

function cover({ title, template, hasCoverImage, coverTexts }: Layout): string {
  const lines = title.match(new RegExp(`.{1,${TITLE_LINE_LENGTH}}`, 'gsu')) ?? []
  return `<div class="cover-container">
    ${template === DECORATED_TEMPLATE ? '<div class="cover-header-line"></div>' : ''}
    ${hasCoverImage ? '<div data-dom-type="cover"></div>' : ''}
    <div class="title-wrap" data-dom-type="title">
      ${lines.map((line) => `<div class="title-line"><span>${escapeHtml(line)}</span></div>`).join('')}
    </div>
    <div class="muted">${escapeHtml(Object.values(coverTexts).join(' '))}</div>
  </div>`
}

function item(node: CardNode): string {
  if (node.type === 'paragraph') {
    const content = node.content.map(inline).join('')
    return `<div data-node-view-wrapper data-dom-type="text"><div data-node-view-content data-dom-type="paragraph">${content}</div></div>`
  }
  return `<div data-node-view-wrapper data-dom-type="image" contenteditable="false">
    <div data-dom-type="img-wrapper"><div class="resizable-image-container">
      <img data-dom-type="img" class="resizable-image" src="${escapeHtml(node.attrs.imgs[0].src)}">
    </div></div>
  </div>`
}

/** As the editor beneath a card draws its marks. */
const MARK_TAGS: Record<string, string> = {
  bold: 'strong',
  italic: 'em',
  underline: 'u',
  strike: 's',
  code: 'code',
  link: 'a',
}

function inline(node: InlineNode): string {
  if (node.type === 'hardBreak') return '<br>'
  return (node.marks ?? []).reduce((content, { type }) => {
    const tag = MARK_TAGS[type] ?? 'span'
    return `<${tag}>${content}</${tag}>`
  }, escapeHtml(node.text))
}
