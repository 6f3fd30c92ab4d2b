/*
 * Connects the model's content to the site: the editor's actions, the uploaded files, the list
 * behind the picture library and the public article pages. Picture addresses come from one
 * function, so the editor and the library name an upload alike.
 */
import { html, raw } from 'hono/html'
import { WECHAT_MP } from '../../desktop/electron/core/settings/platforms.ts'
import type { SitePage } from '../kit/page-look.ts'
import type { Post, Upload } from '../kit/platform-content.ts'
import { addEditorActions } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import { LIBRARY_PATH } from './page/paths.ts'

const { creatorHost, imageHosts } = WECHAT_MP
/**
 * Added to the id in a post's address and removed again by the article route: post 12 is at
 * /s/Qx7_kR-12 and is looked up as 12.
 */
const NAME_PREFIX = 'Qx7_kR-'

const IMAGE_FOLDERS = new Map([
  ['image/gif', 'sz_mmbiz_gif'],
  ['image/jpeg', 'sz_mmbiz_jpg'],
])

/** What stands behind the editor, and the public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress,
    postAddress: ({ id }) => `https://${creatorHost}/s/${NAME_PREFIX}${id}`,
    objection: ({ fields }) => (fields?.cover ? undefined : '必须插入一张封面图片'),
  })
  site.uploadedFiles(`/${imageHosts[0]}/*`)
  // The list runs from the last upload in the model to the first. Without a login the answer is an
  // empty list with status 401.
  site.routes.get(`/${creatorHost}${LIBRARY_PATH}`, (c) =>
    c.var.login ? c.json(model.content.uploads.map(imageAddress).toReversed()) : c.json([], 401),
  )
  site.postPages(`/${creatorHost}/s/:name`, articlePage, (c) =>
    c.req.param('name')?.replace(NAME_PREFIX, ''),
  )
}

function imageAddress({ id, type }: Upload): string {
  // Upload 5 of type image/jpeg gets /sz_mmbiz_jpg/5/640?wx_fmt=jpeg. A type outside the map, such
  // as image/webp, takes the png folder but keeps wx_fmt=webp.
  const folder = IMAGE_FOLDERS.get(type) ?? 'mmbiz_png'
  return `https://${imageHosts[0]}/${folder}/${id}/640?wx_fmt=${type.replace('image/', '')}`
}

/**
 * Renaming `src` to `data-src` keeps the browser from loading the pictures at once; the page's
 * script finds them by that attribute. The replacement counts on `src` being the first attribute
 * of the tag.
 */
function articlePage({ title, body }: Post): SitePage {
  return {
    title,
    body: html`<h1 id="activity-name">${title}</h1>
      <div id="js_content" class="rich_media_content">
        ${raw(body.replaceAll('<img src=', '<img data-src='))}
      </div>`,
    script: 'wechat_mp/page/article.ts',
  }
}
