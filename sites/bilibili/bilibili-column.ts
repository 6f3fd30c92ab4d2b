/*
 * Registers the routes for writing, listing and reading columns on the given PlatformSite. Each
 * route starts with a host name, so one site object answers for several hosts. The shared editor
 * helpers handle uploads and publishing, and this code hands them the address patterns. Posts come
 * back from the model as cards in the member's list or as public article pages, which change the
 * image addresses on the way out.
 */
import { html, raw } from 'hono/html'
import { BILIBILI } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingMinute } from '../kit/beijing-time.ts'
import type { Html } from '../kit/page-look.ts'
import type { Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { creatorHost, articleHost, mobileArticleHost, imageHost } = BILIBILI

const VARIANTS = [
  'membership-required',
  'daily-quota',
  'busy-page',
  'too-long',
  'second-publish-button',
]

/** The column's editor, the manager with its list in a frame, and the public articles. */
export function addColumn(site: PlatformSite, model: PlatformModel): void {
  site.memberRoute(`/${creatorHost}/york/read-editor`, (_c, { account }) => ({
    title: '专栏投稿 - 哔哩哔哩',
    body: html`<p class="muted">当前账号：<b id="account">${account.name}</b></p>`,
    script: 'bilibili/page/editor.ts',
    data: editorData(model, VARIANTS),
  }))
  // The frame's address names no host, so the browser asks the manager's own host for it. That is
  // the route registered next, and the two paths must stay in step.
  site.memberRoute(`/${creatorHost}/platform/upload-manager/opus`, () => ({
    title: '图文管理 - 哔哩哔哩',
    body: html`<h1>图文管理</h1>
      <iframe src="/opus/management/opus" style="width: 100%; height: 640px; border: 0"></iframe>`,
  }))
  site.memberRoute(`/${creatorHost}/opus/management/opus`, (_c, { account }) => ({
    title: '全部图文',
    body: html`${model.content.postsOf(account.id).map(card)}`,
  }))
  addEditorActions(site, model, {
    host: creatorHost,
    // The platform names its images over plain http.
    imageAddress: ({ id }) => `http://${imageHost}/bfs/new_dyn/${id}.png`,
    postAddress: ({ id }) => `https://${articleHost}/opus/${id}`,
  })
  site.uploadedFiles(`/${imageHost}/*`)
  // Both hosts serve the same page. The body is markup already and goes in raw, while the template
  // escapes the title.
  for (const host of [articleHost, mobileArticleHost]) {
    site.postPages(`/${host}/opus/:id`, ({ title, body }) => ({
      title: `${title} - 哔哩哔哩`,
      body: html`<h1 class="opus-module-title">${title}</h1>
        <div class="opus-module-content">${raw(withRenditions(body))}</div>`,
    }))
  }
}

/** A title is no link: a click on it opens the article in a new tab. */
function card({ title, review, publishedAt, url }: Post): Html {
  // Only a passed post opens on a click and shows its counters. With any other review state the
  // handler stays empty and the state's word is shown instead.
  const passed = review === 'passed'
  return html`<div class="opus-card">
    <div class="opus-card-meta__title">
      <h3 style="cursor: pointer" onclick="${passed ? `window.open('${url}')` : ''}">${title}</h3>
    </div>
    <div class="opus-card-meta-status">
      <span class="ctime">${beijingMinute(publishedAt)}</span>
      ${passed ? '' : html`<span class="reason">● ${REVIEW_WORDS[review]}</span>`}
    </div>
    ${passed ? html`<div class="opus-card-meta-data">阅读 0 · 点赞 0 · 评论 0</div>` : ''}
  </div>`
}

function withRenditions(body: string): string {
  return body.replace(/http:(\/\/[^"]+\.png)"/gu, 'https:$1@1192w.webp"')
}
