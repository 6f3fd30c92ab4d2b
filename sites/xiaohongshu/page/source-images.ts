import { Node, type Editor } from '@tiptap/core'
import type { Node as ModelNode } from '@tiptap/pm/model'
import { hasVariant } from '../../kit/page/editor-kit.ts'
import { make, part, showToast } from '../../kit/page/widgets.ts'
import { ADDRESSES, PERMIT_PATH } from './note-contract.ts'
import { send } from './requests.ts'

interface Picture {
  src: string
  percent: number
}

export const pictureOf = (node: ModelNode) => (node.attrs.imgs as [Picture])[0]

/** Swaps the local file of the last uploaded image for its hosted address. */
let showHosted: (() => void) | undefined

/** Its model knows the hosted address, while it goes on showing the local file. */
export const SourceImage = Node.create({
  name: 'image',
  group: 'block',
  atom: true,
  addAttributes: () => ({ imgs: { default: [], rendered: false } }),
  parseHTML: () => [
    {
      tag: 'img',
      getAttrs: (image) => ({ imgs: [{ src: image.getAttribute('src'), percent: 100 }] }),
    },
  ],
  renderHTML: ({ node }) => ['img', { src: pictureOf(node).src }],
  addNodeView:
    () =>
    ({ node }) => {
      const dom = make(`<div data-dom-type="image"><img src="${pictureOf(node).src}"></div>`)
      let shown = node
      const update = (next: ModelNode) => {
        if (next.eq(shown)) return true
        const hasArrived = next.type === shown.type && pictureOf(shown).percent === 0
        if (!hasArrived || hasVariant('image-recreated')) return false
        if (hasVariant('hosted-preview')) {
          showHosted = () => part(dom, 'img').setAttribute('src', pictureOf(next).src)
        }
        shown = next
        return true
      }
      return { dom, update, ignoreMutation: () => true }
    },
})

export async function insertImage(editor: Editor, file: File): Promise<void> {
  showHosted?.()
  const local = URL.createObjectURL(file)
  editor.commands.insertContent({ type: 'image', attrs: { imgs: [{ src: local, percent: 0 }] } })
  try {
    const { fileId } = (await send('GET', PERMIT_PATH)) as { fileId: string }
    const src = String(await send('PUT', `${ADDRESSES.upload}/${fileId}`, file))
    editor.state.doc.descendants((node, position) => {
      if (node.type.name !== 'image' || pictureOf(node).src !== local) return
      const imgs = [{ src, percent: 100 }]
      editor.view.dispatch(editor.state.tr.setNodeAttribute(position, 'imgs', imgs))
    })
  } catch {
    showToast('图片上传失败')
  }
}
