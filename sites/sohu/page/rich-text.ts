import Quill from 'quill'
import { BlockEmbed } from 'quill/blots/block.js'
import { make, part } from '../../kit/page/widgets.ts'
import 'quill/dist/quill.core.css'

const IMAGE_SETTLES_MS = 400
const FORMATS = ['bold', 'italic', 'link', 'header', 'list', 'blockquote', 'code-block', 'picture']

/** An image with the controls around it, none of which belongs to the article. */
class Picture extends BlockEmbed {
  static override blotName = 'picture'
  static override className = 'ql-image-container'
  static override tagName = 'div'

  static override create(address: string): HTMLElement {
    const block = make(`<div class="ql-image-container uploading" contenteditable="false">
      <img src="${address.replace('/images03/', '/q_70/images03/')}" data-stored="${address}">
      <span class="img-edit" contenteditable="false">编辑</span>
      <span class="img-del" contenteditable="false">删除</span>
      <div class="img-desc" contenteditable="true" data-desc="">点击添加图片描述（最多60个字）</div>
    </div>`)
    part(block, '.img-del').addEventListener('click', () => block.remove())
    setTimeout(() => block.classList.remove('uploading'), IMAGE_SETTLES_MS)
    return block
  }

  static override value(block: HTMLElement): string | undefined {
    return part(block, 'img').dataset.stored
  }

  html(): string {
    return `<p><img src="${part<HTMLImageElement>(this.domNode, 'img').src}"></p>`
  }
}

Quill.register(Picture)
// The platform's editor draws code as the library's older versions did.
Object.assign(Quill.import('formats/code-block-container') as object, { tagName: 'PRE' })

export class RichText {
  private readonly quill: Quill

  constructor(holder: HTMLElement, text: string) {
    this.quill = new Quill(holder, { formats: FORMATS, placeholder: '请输入正文' })
    this.quill.setText(text)
  }

  get html(): string {
    this.quill.update()
    // The library writes every blank as one that doesn't break.
    return this.quill.getSemanticHTML().replaceAll('&nbsp;', ' ')
  }

  /** Where the body's images are stored, in their order. */
  get images(): string[] {
    return this.quill.getContents().ops.flatMap(({ insert }) => {
      const address = typeof insert === 'object' && insert.picture
      return typeof address === 'string' ? address : []
    })
  }

  append(text: string): void {
    this.quill.insertText(this.quill.getLength() - 1, text)
  }

  toggle(format: string): void {
    this.quill.format(format, !this.quill.getFormat()[format])
  }

  /** After what is selected, which stays as it is. */
  insertImage(address: string): void {
    const { index, length } = this.quill.getSelection(true)
    this.quill.insertEmbed(index + length, 'picture', address)
  }
}
