import { html, raw } from 'hono/html'
import { TOUTIAO } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingTime } from '../kit/beijing-time.ts'
import type { Writing } from '../kit/editor-contract.ts'
import { sitePage, type Html, type SitePage } from '../kit/page-look.ts'
import type { Post, Review } from '../kit/platform-content.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import { EDITOR_PATH, itemAddress, LIST_PATH } from './page/paths.ts'

const { creatorHost, articleHost, mobileArticleHost, draftImageHost } = TOUTIAO
/** With a post's id it makes the 19 digits of an article. */
const NUMBER_PREFIX = '7400000000'
const [SHORTEST_TITLE, LONGEST_TITLE] = [2, 30]

const VARIANTS = [
  'writing-assistant',
  'side-panel',
  'covered-title',
  'three-covers',
  'cover-by-upload',
  'cover-shows-original',
  'ad-dialog',
  'no-advertising',
  'direct-publish',
  'notice-first',
  'success-panel',
  'private',
  'empty-redirect',
  'article-not-found',
]

const STATUS_WORDS: Record<Review, string> = {
  pending: '审核中',
  passed: '已发布',
  rejected: '审核未通过',
  removed: '已撤回',
}

const LIST_LOOK = raw(`<style>
  .article-card { padding: 14px 0; border-top: 1px solid #e8eaed }
  .title-wrap { display: flex; justify-content: space-between; color: #8f959e }
  .byte-tag { padding: 2px 8px; border-radius: 4px; background: #f4f5f7; font-size: 13px }
</style>`)

const NOT_FOUND: SitePage = { title: '404错误页', body: html`<p>抱歉，你访问的内容不存在</p>` }

/** The article editor, the list of works and the public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  site.memberRoute(`/${creatorHost}${EDITOR_PATH}`, (_c, { account }) => ({
    title: '发布文章 - 头条号',
    body: html`<p class="muted">当前账号：<b id="account">${account.name}</b></p>`,
    script: 'toutiao/page/editor.ts',
    data: editorData(model, VARIANTS),
  }))
  site.memberRoute(`/${creatorHost}${LIST_PATH}`, (_c, { account }) => ({
    title: '作品管理 - 头条号',
    head: LIST_LOOK,
    body: html`<h1>作品管理</h1>
      <p>当前账号：<b id="account">${account.name}</b> · <a href="${EDITOR_PATH}">写文章</a></p>
      <div class="article-list">
        ${content.postsOf(account.id).map((post) => card(post, variants.has('private')))}
      </div>`,
  }))
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${draftImageHost}/tos-cn-i/${id}~tplv-obj.image?from=post`,
    postAddress: ({ id }) => `https://${articleHost}/article/${NUMBER_PREFIX}${id}`,
    objection,
  })
  site.uploadedFiles(`/${draftImageHost}/*`)
  for (const host of [articleHost, mobileArticleHost]) addPublicPages(site, model, host)
}

/** An article's item address leads through its short address to its page. */
function addPublicPages(site: PlatformSite, model: PlatformModel, host: string): void {
  const { content, variants } = model
  const idOf = (number = '') => number.replace(NUMBER_PREFIX, '')
  site.publicRoutes.get(`/${host}/item/:number/`, (c) => c.redirect(`/i${c.req.param('number')}/`))
  site.publicRoutes.get(`/${host}/:short{i[0-9]+}/`, (c) =>
    variants.has('empty-redirect')
      ? c.html('')
      : c.redirect(`/article/${c.req.param('short')?.slice(1)}/`),
  )
  for (const route of [`/${host}/article/:number`, `/${host}/article/:number/`]) {
    site.publicRoutes.get(route, async (c, next) => {
      const post = content.findPost(idOf(c.req.param('number')))
      const gone = !post || post.review === 'removed' || variants.has('article-not-found')
      return gone ? c.html(sitePage(NOT_FOUND), 404) : next()
    })
    site.postPages(route, articlePage, (c) => idOf(c.req.param('number')))
  }
}

function objection({ title, fields = {} }: Writing): string | undefined {
  const { length } = title.trim()
  if (length < SHORTEST_TITLE || length > LONGEST_TITLE) return '标题须为 2～30 个字'
  const covers = Array.isArray(fields.covers) ? fields.covers.length : 0
  const wanted = ['无封面', '单图', '', '三图'][covers]
  return fields.coverMode === wanted ? undefined : '请设置封面'
}

function card({ id, title, review, publishedAt, url = '' }: Post, isPrivate: boolean): Html {
  const address = review === 'passed' ? itemAddress(url) : `/preview_article/?pgc_id=${id}`
  return html`<div class="article-card">
    <div class="article-card-bone">
      <div class="title-wrap">
        <a class="title" href="${address}" target="_blank">${title}</a>
        <span class="create-time">${beijingTime(publishedAt).slice(5, 16)}</span>
      </div>
      <div class="abstruct">
        <span class="byte-tag">${isPrivate ? '仅我可见' : STATUS_WORDS[review]}</span>
      </div>
    </div>
  </div>`
}

function articlePage({ title, body }: Post): SitePage {
  return {
    title: `${title} - 今日头条`,
    body: html`<h1>${title}</h1>
      <article>${raw(body)}</article>`,
  }
}
