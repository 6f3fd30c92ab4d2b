import {
  AtomicBlockUtils,
  CompositeDecorator,
  EditorState,
  RichUtils,
  type ContentBlock,
  type ContentState,
} from 'draft-js'
import type { ReactNode } from 'react'
import { escapeHtml } from '../../kit/escape-html.ts'
import { DraftEditor } from '../../kit/page/draft-editor.tsx'

const BLOCK_TAGS: Record<string, string> = {
  'header-one': 'h1',
  'header-two': 'h2',
  'header-three': 'h3',
  'header-four': 'h4',
  'header-five': 'h5',
  'header-six': 'h6',
  'unordered-list-item': 'li',
  'ordered-list-item': 'li',
  blockquote: 'blockquote',
  'code-block': 'pre',
}
const LIST_TAGS: Record<string, string> = { 'unordered-list-item': 'ul', 'ordered-list-item': 'ol' }
const STYLE_TAGS = {
  BOLD: 'strong',
  ITALIC: 'em',
  UNDERLINE: 'u',
  STRIKETHROUGH: 's',
  CODE: 'code',
}

/** The body of an article: Draft.js with links and images. What is pasted, the library reads. */
export function richText(container: HTMLElement, text: string): DraftEditor {
  const editor: DraftEditor = new DraftEditor(container, text, {
    placeholder: '请输入正文',
    blockRendererFn: (block) =>
      block.getType() === 'atomic' ? { component: Picture, editable: false } : null,
    handleKeyCommand(command, state) {
      const next = RichUtils.handleKeyCommand(state, command)
      if (next) editor.show(next)
      return next ? 'handled' : 'not-handled'
    },
  })
  const decorator = new CompositeDecorator([{ strategy: findLinks, component: Link }])
  editor.show(EditorState.set(editor.state, { decorator }))
  return editor
}

/** The image takes the place of what the editor knows to be selected. */
export function insertImage(editor: DraftEditor, url: string): void {
  const content = editor.state.getCurrentContent().createEntity('IMAGE', 'IMMUTABLE', { url })
  const entity = content.getLastCreatedEntityKey()
  editor.show(AtomicBlockUtils.insertAtomicBlock(editor.state, entity, ' '))
}

export function toHtml(content: ContentState): string {
  const blocks = content.getBlocksAsArray().map((block) => {
    const type = block.getType()
    if (type === 'atomic') return `<p><img src="${addressOf(content, block.getEntityAt(0))}"></p>`
    if (!block.getText()) return ''
    return wrap(LIST_TAGS[type], wrap(BLOCK_TAGS[type] ?? 'p', runsOf(content, block)))
  })
  return blocks.join('').replace(/<\/(ul|ol)><\1>/gu, '')
}

function runsOf(content: ContentState, block: ContentBlock): string {
  let html = ''
  block.findEntityRanges(
    () => true,
    (start, end) => {
      const entity = block.getEntityAt(start)
      const runs = styledRuns(block, start, end)
      html += entity ? `<a href="${escapeHtml(addressOf(content, entity))}">${runs}</a>` : runs
    },
  )
  return html
}

function styledRuns(block: ContentBlock, from: number, to: number): string {
  let html = ''
  block.findStyleRanges(
    () => true,
    (start, end) => {
      const text = block.getText().slice(Math.max(start, from), Math.min(end, to))
      if (!text) return
      html += Object.entries(STYLE_TAGS)
        .filter(([style]) => block.getInlineStyleAt(start).has(style))
        .reduce((inner, [, tag]) => wrap(tag, inner), escapeHtml(text).replaceAll('\n', '<br>'))
    },
  )
  return html
}

function wrap(tag: string | undefined, html: string): string {
  return tag ? `<${tag}>${html}</${tag}>` : html
}

function addressOf(content: ContentState, entity: string): string {
  return (content.getEntity(entity).getData() as { url: string }).url
}

function findLinks(
  block: ContentBlock,
  found: (start: number, end: number) => void,
  content: ContentState,
): void {
  block.findEntityRanges((character) => {
    const entity = character.getEntity()
    return entity !== null && content.getEntity(entity).getType() === 'LINK'
  }, found)
}

function Link(props: { contentState: ContentState; entityKey: string; children: ReactNode }) {
  return <a href={addressOf(props.contentState, props.entityKey)}>{props.children}</a>
}

function Picture({ contentState, block }: { contentState: ContentState; block: ContentBlock }) {
  return (
    <div className="rich-editor-image-container">
      <img src={addressOf(contentState, block.getEntityAt(0))} alt="" />
      <div className="rich-editor-image-remark muted">点击输入图片描述（最多30字）</div>
    </div>
  )
}
