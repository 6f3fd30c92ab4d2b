import { html, raw } from 'hono/html'
import { BAIJIAHAO } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingTime } from '../kit/beijing-time.ts'
import type { Html } from '../kit/page-look.ts'
import type { Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { ConnectionReset } from '../kit/site.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { creatorHost, staticDomains } = BAIJIAHAO
const MAIN_SCRIPT = `/code.${staticDomains[0]}/store/v2/5f3a/fe-cms/9c41/js/main.7be2.js`
/** Makes the long number of an article's address out of its post's id. */
const ID_PREFIX = '1820000000'
const LIST = 'client_pages_content_v2_components_'

const VARIANTS = [
  'script-reset',
  'script-always-reset',
  'promotion',
  'input-on-click',
  'background-preview',
  'crop-pending',
  'too-long',
  'second-publish-button',
]

/** The news editor, the content manager and the public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  let loadsSinceTrouble = 0
  site.memberRoute(`/${creatorHost}/builder/rc/edit`, () => {
    loadsSinceTrouble = variants.has('script-reset') ? loadsSinceTrouble + 1 : 0
    return {
      title: '发布图文 - 百家号',
      head: raw(`<script src="https:/${MAIN_SCRIPT}"></script>`),
      script: 'baijiahao/page/editor.ts',
      data: editorData(model, VARIANTS),
    }
  })
  site.publicRoutes.get(MAIN_SCRIPT, (c) => {
    if (variants.has('script-always-reset') || loadsSinceTrouble === 1) throw new ConnectionReset()
    return c.body('window.hasMainScript = true', 200, { 'content-type': 'text/javascript' })
  })
  for (const path of ['content', 'content/']) {
    site.memberRoute(`/${creatorHost}/builder/rc/${path}`, (_c, { account }) => ({
      title: '内容管理 - 百家号',
      body: html`<h1>内容管理</h1>
        ${content.postsOf(account.id).map(listItem)}`,
    }))
  }
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${creatorHost}/bjh/picproxy?param=${id}`,
    postAddress: ({ id }) => `https://${creatorHost}/s?id=${ID_PREFIX}${id}`,
    objection: ({ fields }) => (fields?.cover ? undefined : '请添加封面'),
  })
  site.uploadedFiles(`/${creatorHost}/bjh/picproxy`)
  site.postPages(
    `/${creatorHost}/s`,
    ({ title, body }) => ({
      title,
      body: html`<h1>${title}</h1>
        <div data-testid="article">${raw(body)}</div>`,
    }),
    (c) => c.req.query('id')?.slice(ID_PREFIX.length),
  )
}

/** The list links over plain http. */
function listItem({ title, review, publishedAt, url }: Post): Html {
  return html`<div class="${LIST}articleItem post-card">
    <div class="article-info">
      <div class="${LIST}articleTitle">
        <a href="${url?.replace('https:', 'http:')}" target="_blank"
          ><span class="title">${title}</span></a
        >
        <span class="time muted">${beijingTime(publishedAt)}</span>
      </div>
      <div class="${LIST}articleTags muted"><span>${REVIEW_WORDS[review]}</span></div>
    </div>
  </div>`
}
