import { html, raw } from 'hono/html'
import { sitePage } from '../kit/page-look.ts'
import type { Writing } from '../kit/editor-contract.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'

const EDITOR_HOST = 'editor.practice.example'
const PUBLIC_HOST = 'www.practice.example'
const IMAGE_HOST = 'images.practice.example'

const EDITOR = html`<h1>写文章</h1>
  <p><input id="title" class="wide" placeholder="标题" /></p>
  <div id="body"></div>
  <p>
    <button id="picture">添加图片</button>
    <button id="publish" class="primary">发布</button>
    <output></output>
  </p>`

/**
 * The smallest site with a real editor, uploads and public pages: it shows how a platform's are
 * built. Anybody may write here; a platform has `memberRoute` and `action` for those signed in.
 */
export function practiceEditor(model: PlatformModel): PlatformSite {
  const { content } = model
  const site = new PlatformSite('练习编辑器', model, 'session')
  site.publicRoutes.get(`/${EDITOR_HOST}/`, (c) =>
    c.html(
      sitePage({ title: '练习编辑器', body: EDITOR, script: 'practice-editor/page/editor.ts' }),
    ),
  )
  site.publicRoutes.post(`/${EDITOR_HOST}/images`, async (c) => {
    const { image } = await c.req.parseBody()
    const upload = image instanceof File ? await content.upload(image) : undefined
    return upload ? c.json(`https://${IMAGE_HOST}/${upload.id}.png`) : c.json('上传失败', 400)
  })
  site.publicRoutes.post(`/${EDITOR_HOST}/posts`, async (c) => {
    const { id } = content.publish(model.account('访客').id, await c.req.json<Writing>())
    return c.json(`https://${PUBLIC_HOST}/p/${id}`)
  })
  site.uploadedFiles(`/${IMAGE_HOST}/*`)
  site.postPages(`/${PUBLIC_HOST}/p/:id`, ({ title, body }) => ({
    title,
    body: html`<h1>${title}</h1>
      <article>${raw(body)}</article>`,
  }))
  return site
}
