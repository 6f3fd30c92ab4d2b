import { html, raw } from 'hono/html'
import { ZHIHU } from '../../desktop/electron/core/settings/platforms.ts'
import type { SentWriting } from '../kit/editor-contract.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { columnHost, draftImageHost, imageDomains, outboundLinkHost } = ZHIHU
const PUBLIC_IMAGE_HOST = `pic1.${imageDomains[0]}`

const VARIANTS = [
  'confirm-dialog',
  'stays-in-editor',
  'unsupported-format',
  'two-file-inputs',
  'restores-deleted-text',
  'writing-assistant',
  'redesigned',
]

/** The column: its editor, saved drafts and public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  const editorPage = (draft?: SentWriting) => ({
    title: '写文章 - 知乎',
    script: 'zhihu/page/editor.ts',
    data: editorData(model, VARIANTS, draft),
  })
  site.memberRoute(`/${columnHost}/write`, () => editorPage())
  site.memberRoute(`/${columnHost}/p/:id/edit`, (c, { account }) => {
    const draft = model.content.drafts.get(c.req.param('id') ?? '')
    if (draft?.accountId !== account.id) return { title: '知乎', body: html`<h1>草稿不存在</h1>` }
    const { id, title, body, declaredAI } = draft
    return editorPage({ id, title, body, declaredAI })
  })
  addEditorActions(site, model, {
    host: columnHost,
    imageAddress: ({ id }) => `https://${draftImageHost}/v2-${id}_b.jpg`,
    postAddress: ({ id }) => `https://${columnHost}/p/${id}`,
  })
  site.uploadedFiles(`/${draftImageHost}/*`)
  site.uploadedFiles(`/${PUBLIC_IMAGE_HOST}/*`)
  site.postPages(`/${columnHost}/p/:id`, ({ title, body }) => ({
    title: `${title} - 知乎`,
    body: html`<article class="Post-Main">
      <h1 class="Post-Title">${title}</h1>
      <div class="Post-RichTextContainer">
        <div class="RichText">${raw(withOutboundLinks(withWatermarks(body)))}</div>
      </div>
    </article>`,
  }))
}

/** A published image is a new file. Only its token still names the draft's. */
function withWatermarks(body: string): string {
  return body.replace(/<img src="[^"]*\/(v2-[\da-f]{32})_b\.jpg">/gu, (_image, token: string) => {
    const copy = `https://${PUBLIC_IMAGE_HOST}/${token}ff`
    return `<img src="${copy}_1440w.jpg" data-actualsrc="${copy}_b.jpg"
      data-original="${copy}_r.jpg" data-original-token="${token}" loading="lazy">`
  })
}

function withOutboundLinks(body: string): string {
  return body.replace(/(?<=<a [^>]*href=")[^"]+/gu, (address) => {
    const target = encodeURIComponent(address.replaceAll('&amp;', '&'))
    return `https://${outboundLinkHost}/?target=${target}`
  })
}
