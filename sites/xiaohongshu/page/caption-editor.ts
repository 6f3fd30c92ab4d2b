import { baseKeymap } from '@tiptap/pm/commands'
import { keymap } from '@tiptap/pm/keymap'
import { Schema } from '@tiptap/pm/model'
import { EditorState, type Command } from '@tiptap/pm/state'
import { EditorView } from '@tiptap/pm/view'

const schema = new Schema({
  nodes: {
    doc: { content: 'paragraph+' },
    paragraph: { content: 'text*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    text: {},
  },
  marks: {
    topic: {
      attrs: { name: {} },
      inclusive: false,
      toDOM: ({ attrs }) => [
        'a',
        { class: 'tiptap-topic', 'data-topic': JSON.stringify(attrs) },
        0,
      ],
    },
  },
})

/** The document in which the suggestions for the last "#" were closed. */
let closedFor: unknown

const closeSuggestions: Command = ({ doc }) => {
  closedFor = doc
  return true
}

/** Behind "#name" suggestions are open. Enter then makes a topic of it, and no new line. */
const makeTopic: Command = (state, dispatch) => {
  if (state.doc === closedFor) return false
  const { nodeBefore, pos: end } = state.selection.$from
  const name = nodeBefore?.marks.length === 0 && /#([^#]+)$/u.exec(nodeBefore.text ?? '')?.[1]
  if (!name) return false
  dispatch?.(state.tr.addMark(end - name.length - 1, end, schema.mark('topic', { name })))
  return true
}

export class CaptionEditor {
  private readonly view: EditorView

  constructor(holder: HTMLElement) {
    const plugins = [keymap({ Enter: makeTopic, Escape: closeSuggestions }), keymap(baseKeymap)]
    const state = EditorState.create({ schema, plugins })
    this.view = new EditorView(holder, { state, attributes: { class: 'tiptap' } })
  }

  /** Topics are no part of the text. */
  read(): { text: string; topics: string[] } {
    const topics: string[] = []
    const lines = this.view.state.doc.children.map(({ children }) => {
      const plain = children.filter(({ marks }) => marks.length === 0)
      topics.push(...children.flatMap(({ marks }) => marks.map(({ attrs }) => String(attrs.name))))
      return plain.map(({ text }) => text).join('')
    })
    return { text: lines.join('\n').trimEnd(), topics }
  }

  append(text: string): void {
    const { tr, doc } = this.view.state
    this.view.dispatch(tr.insertText(text, doc.content.size - 1))
  }
}
