/** The form of `../testing.ts`, as the platform builds it. */
import { all } from '../../../../page/elements.ts'
import { showMarkup } from '../../../kit/page/testing.ts'
import { cardAddress, FIELDS } from '../testing.ts'

const FILLER = '<p><br class="ProseMirror-trailingBreak"></p>'
const CAPTION = `<p>第一行</p><p>第二行</p><p><a data-topic='{"name":"春日"}'>#春</a><a class="tiptap-topic">#出游[话题]# </a></p>${FILLER}`

const card = (index: number) => `<div class="pr"><div class="img-container">
  <span class="img-idx">${index + 1}</span><div class="format-img"><img width="9" height="9"></div>
</div></div>`

export function showForm({ title = FIELDS.title, caption = CAPTION } = {}): void {
  showMarkup(`<div id="creator-publish-dom"><div class="publish-page-container"><div class="publish-page">
    <div class="publish-page-content-media"><div class="img-list">
      <div class="img-upload-area"><div class="img-preview-area">
        <div class="flex-list">${[0, 1, 2].map(card).join('')}</div>
      </div></div>
    </div></div>
    <div class="publish-page-content-base">
      <input placeholder="填写标题会有更多赞哦" value="${title}">
      <div class="tiptap ProseMirror" contenteditable="true">${caption || FILLER}</div>
    </div>
    <div class="publish-page-content-content-extra"><div class="declaration-wrapper d-select-wrapper">
      <div class="d-select-description">笔记含AI合成内容</div>
    </div></div>
    <xhs-publish-btn is-publish="true" submit-disabled="false" submit-loading="false">发布</xhs-publish-btn>
  </div></div></div>`)
  for (const [index, image] of all(document, '.img-container img').entries()) {
    const address = { value: cardAddress(index), configurable: true }
    const size = { naturalWidth: { value: 30 }, naturalHeight: { value: 40 } }
    Object.defineProperties(image, { src: address, currentSrc: address, ...size })
  }
}
