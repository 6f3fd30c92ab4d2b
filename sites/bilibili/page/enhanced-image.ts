/*
 * Defines the image block of the column's body and the step that fills it from a picked file. The
 * image appears at once under a local blob address with the uploading status. When the upload
 * ends, the same node is found again and gets its final status and address. The HTML output
 * carries the uploaded address, not the one on display.
 */
import { Node, type Editor } from '@tiptap/core'
import { uploadImage } from '../../kit/page/editor-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'

/**
 * A status is also the index of its note in NOTES, so both lists must keep the same order.
 */
const [UPLOADING, UPLOADED, FAILED] = [0, 1, 2]

const NOTES = ['<p class="eva3-loading">…</p>', '', '<p class="eva3-error">图片上传失败</p>']

/** The page shows the local file for good. Only the document knows where its upload lies. */
export const EnhancedImage = Node.create({
  name: 'enhancedImage',
  group: 'block',
  atom: true,
  addAttributes: () => ({
    src: { default: '' },
    status: { default: UPLOADING },
    'data-url': { default: '' },
  }),
  parseHTML: () => [
    {
      tag: 'img',
      getAttrs(image) {
        // Saved markup holds a single address, which then serves for display and output alike. An
        // image without one counts as failed.
        const src = image.getAttribute('src')
        return { src, status: src ? UPLOADED : FAILED, 'data-url': src }
      },
    },
  ],
  renderHTML: ({ node }) => ['img', { src: String(node.attrs['data-url']) }],
  addNodeView:
    () =>
    ({ node, view, getPos }) => {
      const wrapper = make(`<div class="eva3-enhanced-image-wrapper">
        <img class="eva3-image-content" src="${String(node.attrs.src)}">${NOTES[Number(node.attrs.status)]}
      </div>`)
      const nodeView = { wrapper, img: part(wrapper, 'img'), view, node, getPos }
      return { dom: Object.assign(wrapper, { __nodeView: nodeView }) }
    },
})

export async function insertImage(editor: Editor, file: File): Promise<void> {
  const src = URL.createObjectURL(file)
  editor.commands.insertContent({ type: 'enhancedImage', attrs: { src } })
  const address = await uploadImage(file)
  const attributes = { src, status: address ? UPLOADED : FAILED, 'data-url': address ?? '' }
  editor.state.doc.descendants((node, position) => {
    // The node may have moved during the upload, so it is found by its blob address, which is
    // unique to each insertion. If the image was deleted meanwhile, nothing matches and the result
    // is dropped.
    if (node.attrs.src !== src) return
    editor.view.dispatch(editor.state.tr.setNodeMarkup(position, undefined, attributes))
  })
}
