import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { make } from './widgets.ts'

/** A prompt that stands inside an empty ProseMirror as an element with text of its own. */
export function placeholderWidget(markup: string): Extension {
  const prompt = Decoration.widget(1, () => make(markup), { key: 'prompt', side: 1 })
  const plugin = new Plugin({
    props: {
      decorations({ doc }) {
        const empty = doc.childCount === 1 && doc.child(0).isTextblock && !doc.child(0).childCount
        return empty ? DecorationSet.create(doc, [prompt]) : null
      },
    },
  })
  return Extension.create({ name: 'placeholderWidget', addProseMirrorPlugins: () => [plugin] })
}
