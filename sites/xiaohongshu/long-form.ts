import { cors } from 'hono/cors'
import { XIAOHONGSHU } from '../../desktop/electron/core/settings/platforms.ts'
import { escapeHtml } from '../kit/escape-html.ts'
import type { Post } from '../kit/platform-content.ts'
import { routeOf } from '../kit/request-log.ts'
import { AnswerLost } from '../kit/site.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import {
  ADDRESSES,
  AI_BINDS,
  CHALLENGED,
  PERMIT_PATH,
  TEMPLATES_PATH,
  type CardArticle,
  textOfInline,
  type CardNode,
  type NoteRequest,
} from './page/note-contract.ts'
import { VARIANTS } from './variants.ts'

const { creatorHost, noteHost, apiHost, uploadHosts, imageDomain, previewHosts } = XIAOHONGSHU
const CARD_HOST = `sns-creator.${imageDomain}`
/** Makes the 24 hexadecimal digits of a note out of its post's id. */
export const ID_PREFIX = '6745a0c30000000'
/** Every card looks like this; what it holds is kept beside it. */
const BLANK_CARD = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAYAAAAIAQMAAADgCBx7AAAAA1BMVEX27+aGvJrWAAAAC0lEQVQI12NgQAUAABAAAaHFIcEAAAAASUVORK5CYII=',
  'base64',
)

/** What a note has beside its title. Its post's body is what its cards hold. */
export type NoteFields = { caption: string; topics: string[]; fileIds: string[] }

export const noteId = ({ id }: Post) => ID_PREFIX + id
export const routeAt = (address: string) => address.replace('https:/', '')

/** The editor of long notes, and what it calls: uploads, the making of cards, publishing. */
export function addLongForm(site: PlatformSite, model: PlatformModel): void {
  const postAddress = (post: Post) => `https://${noteHost}/explore/${noteId(post)}`
  const imageAddress = ({ id }: { id: string }) =>
    `https://${previewHosts[0]}/spectrum/${id}?sign=${id.slice(-8)}`
  const { content, variants } = model
  const cards = new Map<string, CardNode[]>()

  for (const host of [apiHost, uploadHosts[0], CARD_HOST]) {
    site.publicRoutes.use(
      `/${host}/*`,
      cors({ origin: `https://${creatorHost}`, credentials: true }),
    )
  }
  site.memberRoute(`/${creatorHost}/publish/publish`, () => ({
    title: '小红书创作服务平台',
    script: 'xiaohongshu/page/editor.ts',
    data: editorData(model, VARIANTS),
  }))
  addEditorActions(site, model, { host: creatorHost, imageAddress, postAddress })

  site.routes.get(`/${creatorHost}${PERMIT_PATH}`, (c) => c.json({ fileId: content.nextId() }))
  site.routes.get(`/${creatorHost}${TEMPLATES_PATH}`, (c) => c.json({ success: true }))
  site.routes.put(`${routeAt(ADDRESSES.upload)}/:fileId`, async (c) => {
    content.writingRequests.push(routeOf(c.req.raw))
    const file = new File([await c.req.blob()], 'image', { type: c.req.header('content-type') })
    const upload = c.var.login && (await content.upload(file))
    if (!upload) return c.json('上传失败', 403)
    return c.json(imageAddress((variants.has('one-key-for-all') && content.uploads[0]) || upload))
  })
  site.publicRoutes.get(`/${previewHosts[0]}/*`, async (c, next) =>
    variants.has('preview-refused') ? c.html('<h1>Forbidden</h1>', 403) : next(),
  )
  site.uploadedFiles(`/${previewHosts[0]}/*`)

  site.action(routeAt(ADDRESSES.generation), async (c) => {
    const { article_content: text } = await c.req.json<{ article_content: string }>()
    const bodies = (JSON.parse(text) as CardArticle).cards.map((card) => card.content)
    // The first card is the cover.
    const addresses = [[], ...bodies].map((nodes) => {
      const fileId = `spectrum/card${content.nextId()}`
      cards.set(fileId, nodes)
      return `https://${CARD_HOST}/${fileId}`
    })
    return c.json({ code: 0, success: true, data: { article_images: addresses } })
  })
  site.publicRoutes.get(`/${CARD_HOST}/*`, (c) =>
    variants.has('card-not-an-image')
      ? c.html('<h1>系统繁忙</h1>')
      : c.body(BLANK_CARD, 200, { 'content-type': 'image/png', 'cache-control': 'no-store' }),
  )

  site.action(routeAt(ADDRESSES.publication), async (c, { account }) => {
    const { common, image_info: gallery } = await c.req.json<NoteRequest>()
    if (content.verification !== 'none') return c.json({ success: false, result: CHALLENGED })
    const fields: NoteFields = {
      caption: common.desc.replaceAll('\r\n', '\n'),
      topics: common.hash_tag.map(({ name }) => name),
      fileIds: gallery.images.map((image) => image.file_id),
    }
    const body = fields.fileIds
      .flatMap((fileId) => cards.get(fileId) ?? [])
      .map(toHtml)
      .join('')
    const declaredAI = common.business_binds === AI_BINDS
    const post = content.publish(account.id, { title: common.title, body, declaredAI, fields })
    post.url = postAddress(post)
    await content.tempo?.whilePublishing(post.id)
    if (content.losesPublishAnswer) throw new AnswerLost()
    const data = variants.has('reply-without-id') ? {} : { id: noteId(post) }
    return c.json({ success: true, result: 0, data })
  })
}

function toHtml(node: CardNode): string {
  return node.type === 'image'
    ? `<img src="${escapeHtml(node.attrs.imgs[0].src)}">`
    : `<p>${escapeHtml(textOfInline(node.content))}</p>`
}
