/*
 * Sets up the Tiptap editor for the article body, brings pictures into it and reads their
 * addresses back out. A click on the toolbar entry leads to the library dialog or to a small
 * upload menu, depending on a variant. Both ways end in the same `insert`, which works on the
 * editor's current selection.
 */
import { Editor, Extension } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import StarterKit from '@tiptap/starter-kit'
import { hasVariant } from '../../kit/page/editor-kit.ts'
import { latePaste } from '../../kit/page/late-paste.ts'
import { element } from '../../kit/page/page-kit.ts'
import { placeholderWidget } from '../../kit/page/placeholder-widget.ts'
import { make, onFileChosen, part } from '../../kit/page/widgets.ts'
import { FILE_INPUT, openLibrary, upload } from './pictures.ts'

const PASTE_DELAY_MS = 200

const ParagraphStyle = Extension.create({
  name: 'paragraphStyle',
  // Tiptap drops attributes that its schema doesn't know, so without this the inline style of a
  // paragraph would be lost between loading the content and reading it.
  addGlobalAttributes: () => [{ types: ['paragraph'], attributes: { style: { default: null } } }],
})

/** The body with its toolbar entry for images. An image takes the place of what is selected. */
export function richText(content: string): Editor {
  // Typed addresses don't turn into links, a click on a link doesn't open it, and no empty
  // paragraph is added at the end. Images are inline, so they stand inside paragraphs.
  const editor = new Editor({
    element: element('#js_editor'),
    content,
    extensions: [
      StarterKit.configure({ link: { autolink: false, openOnClick: false }, trailingNode: false }),
      Image.configure({ inline: true }),
      ParagraphStyle,
      placeholderWidget('<span class="editor_content_placeholder">从这里开始写正文</span>'),
    ],
    editorProps: { handlePaste: latePaste(PASTE_DELAY_MS) },
    enablePasteRules: false,
  })
  const insert = (src: string) => {
    // With nothing selected, the image goes in at the caret.
    const image = editor.schema.node('image', { src })
    editor.view.dispatch(editor.state.tr.replaceSelectionWith(image))
  }
  const entry = element('#js_editor_insertimage')
  // So the caret stays in the body.
  entry.addEventListener('mousedown', (event) => event.preventDefault())
  entry.addEventListener('click', ({ target }) => {
    // The menu sits inside the entry, so clicks on its file input bubble up to here. Without this
    // test they would close the menu before a file is chosen.
    if (target !== entry) return
    if (hasVariant('image-dialog')) openLibrary('图片', '插入', insert)
    else toggleMenu(entry, insert)
  })
  return editor
}

export function imagesOf(editor: Editor): string[] {
  const addresses: string[] = []
  // Visits the nodes in document order, so the addresses come in reading order, and a picture used
  // twice is listed twice.
  editor.state.doc.descendants((node) => {
    if (node.type.name === 'image') addresses.push(String(node.attrs.src))
  })
  return addresses
}

function toggleMenu(entry: HTMLElement, insert: (address: string) => void): void {
  const open = entry.querySelector('ul')
  // A click while the menu is open closes it.
  if (open) return open.remove()
  const menu = make(`<ul class="js_img_dropdown_menu menu"><li>本地上传${FILE_INPUT}</li></ul>`)
  onFileChosen(part(menu, 'input'), async (file) => {
    const address = await upload(file)
    // The menu closes after a failed upload too; `upload` has already shown the message, and
    // nothing is inserted.
    menu.remove()
    if (address) insert(address)
  })
  entry.append(menu)
}
