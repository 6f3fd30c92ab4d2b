import { Node } from '@tiptap/core'
import { make, part } from '../../kit/page/widgets.ts'

/** Images that were uploaded in this document. Those of a reopened draft load only when seen. */
export const freshImages = new Set<string>()

/** An uploaded image. The hint in its caption is shown, but is no part of the document. */
export const Figure = Node.create({
  name: 'figure',
  group: 'block',
  atom: true,
  addAttributes: () => ({ src: { default: '' } }),
  parseHTML: () => [{ tag: 'figure > img[src^="https:"]' }],
  renderHTML: ({ HTMLAttributes }) => ['figure', ['img', HTMLAttributes]],
  addNodeView:
    () =>
    ({ node }) => {
      const dom = make(
        '<figure contenteditable="false"><img><figcaption>添加图片注释，不超过 140 字（可选）</figcaption></figure>',
      )
      const src = String(node.attrs.src)
      Object.assign(part(dom, 'img'), { loading: freshImages.has(src) ? 'eager' : 'lazy', src })
      return { dom }
    },
})
