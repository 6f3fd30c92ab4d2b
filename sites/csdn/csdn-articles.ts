/*
 * Links the Markdown editor to the public article pages. The editor sends Markdown, which is
 * rendered to HTML once, when the writing becomes a post, so the article page just prints the
 * stored body.
 */
import { html, raw } from 'hono/html'
import { CSDN } from '../../desktop/electron/core/settings/platforms.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import { renderMarkdown } from './markdown.ts'

const { editorHost, articleHost } = CSDN
const IMAGE_HOST = 'i-blog.csdnimg.cn'

const VARIANTS = ['real-name-required', 'template-dialog', 'tag-category-first', 'opens-article']

/** The blog: its Markdown editor and public articles. A post keeps its source in `fields`. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  site.memberRoute(`/${editorHost}/md`, () => ({
    title: '写文章 - CSDN',
    script: 'csdn/page/editor.ts',
    data: editorData(model, VARIANTS),
  }))
  addEditorActions(site, model, {
    host: editorHost,
    imageAddress: ({ id }) => `https://${IMAGE_HOST}/direct/${id}.png`,
    postAddress: ({ id, accountId }) =>
      `https://${articleHost}/user_${accountId}/article/details/${id}`,
    // Tags may arrive as an array. An empty array turns into an empty string and is refused like
    // missing tags, while ['生活'] passes.
    objection: ({ fields }) => (String(fields?.tags ?? '') ? undefined : '请添加文章标签'),
    // The new body must follow the spread to replace the Markdown. The source is still taken from
    // the untouched writing, so both forms are kept.
    toPost: (writing) => ({
      ...writing,
      body: renderMarkdown(writing.body),
      fields: { ...writing.fields, markdown: writing.body },
    }),
  })
  site.uploadedFiles(`/${IMAGE_HOST}/*`)
  site.postPages(`/${articleHost}/:user/article/details/:id`, ({ title, body }) => ({
    title: `${title}-CSDN博客`,
    body: html`<h1 class="title-article" id="articleContentId">${title}</h1>
      <article><div id="content_views">${raw(body)}</div></article>`,
  }))
}
