import { html, raw } from 'hono/html'
import { DAYU } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingMinute } from '../kit/beijing-time.ts'
import type { Html } from '../kit/page-look.ts'
import type { Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { creatorHost, articleHost } = DAYU
/** Makes the 32 digits of an article's address out of its post's id. */
const ID_PREFIX = 'c0ffee00d15ea5ed0ddba11'
const ITEM = 'contents-publish-content_list_item'

const VARIANTS = [
  'admission-pending',
  'two-covers',
  'cover-by-upload',
  'too-long',
  'second-publish-button',
]

/** The editor, the list of contents and the public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  site.memberRoute(`/${creatorHost}/dashboard/article/write`, () => ({
    title: '写文章 - 大鱼号',
    script: 'dayu/page/editor.ts',
    data: editorData(model, VARIANTS),
  }))
  site.memberRoute(`/${creatorHost}/dashboard/contents`, (_c, { account }) => ({
    title: '我的作品 - 大鱼号',
    body: html`<h1>我的作品</h1>
      ${model.content.postsOf(account.id).map(listItem)}`,
  }))
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${creatorHost}/dayu/image?p=${id}&w=1`,
    postAddress: ({ id }) => `https://${articleHost}/article.html?wm_aid=${ID_PREFIX}${id}`,
    objection: ({ body, fields }) =>
      body.includes('<img') && !fields?.cover ? '请设置封面' : undefined,
  })
  site.uploadedFiles(`/${creatorHost}/dayu/image`)
  site.postPages(
    `/${articleHost}/article.html`,
    ({ title, body }) => ({
      title,
      body: html`<h1 class="article-title">${title}</h1>
        <div class="article-content">${raw(body)}</div>`,
    }),
    (c) => c.req.query('wm_aid')?.slice(ID_PREFIX.length),
  )
}

function listItem({ title, review, publishedAt, url }: Post): Html {
  return html`<div class="${ITEM}">
    <div class="${ITEM}_content">
      <p class="${ITEM}_content_header">
        ${review === 'passed' ? html`<a href="${url}" target="_blank">${title}</a>` : html`<span>${title}</span>`}
        <span>${beijingMinute(publishedAt)}</span>
      </p>
      <span>${REVIEW_WORDS[review]}</span>
    </div>
  </div>`
}
