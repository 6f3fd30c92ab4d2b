import { html, raw } from 'hono/html'
import { SOHU } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingMinute } from '../kit/beijing-time.ts'
import type { Writing } from '../kit/editor-contract.ts'
import type { Html, SitePage } from '../kit/page-look.ts'
import type { Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { Login, PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import { EDITOR_PATH, LIST_PATH, SHORT_POST_PATH } from './page/paths.ts'

const { creatorHost, articleHost, staticDomain } = SOHU
const IMAGE_HOST = `p3.${staticDomain}`
const SHORTEST_TITLE = 5

const VARIANTS = [
  'confirm-dialog',
  'result-link',
  'lands-on-list',
  'feature-alert',
  'cover-upload',
  'real-name-dialog',
  'real-name-footer',
  'real-name-on-list',
  'review-rejected',
  'setup-required',
  'short-posts-only',
  'page-not-found',
]

/** Where an account is led when it asks for the article editor. */
const DETOURS = new Map([
  ['lands-on-list', LIST_PATH],
  ['real-name-on-list', LIST_PATH],
  ['short-posts-only', SHORT_POST_PATH],
])

/** What stands at the editor's address in its place. */
const NOTICES = new Map<string, SitePage>([
  [
    'review-rejected',
    {
      title: '搜狐号',
      body: html`<h2>抱歉，您申请的搜狐号未通过审核！</h2>
        <p><button>修改注册信息</button> <button>重选注册类型</button></p>`,
    },
  ],
  [
    'page-not-found',
    {
      title: '搜狐公众平台404页面提示',
      body: html`<div class="module-main">
        <div class="right"><p>抱歉，该页面暂时无法访问</p></div>
      </div>`,
    },
  ],
])

/** The article editor, the content list and the public articles. */
export function addArticles(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  const ofVariant = <Value>(table: ReadonlyMap<string, Value>) =>
    [...table].find(([variant]) => variants.has(variant))?.[1]
  const backOffice = ({ account }: Login, view: Html = ''): SitePage => ({
    title: '搜狐号',
    body: html`<header>
        <div class="brand">搜狐号</div>
        <nav><a href="/home">首页</a><a href="${LIST_PATH}">内容管理</a></nav>
        <p>当前账号：<b id="account">${account.name}</b></p>
      </header>
      <main>${view}</main>`,
    script: 'sohu/page/back-office.ts',
    data: editorData(model, VARIANTS),
  })

  site.routes.get(`/${creatorHost}${EDITOR_PATH}`, async (c, next) => {
    const detour = c.var.login && ofVariant(DETOURS)
    return detour ? c.redirect(detour) : next()
  })
  site.memberRoute(
    `/${creatorHost}${EDITOR_PATH}`,
    (_c, login) => ofVariant(NOTICES) ?? backOffice(login),
  )
  site.memberRoute(`/${creatorHost}${SHORT_POST_PATH}`, (_c, login) =>
    backOffice(login, html`<textarea placeholder="分享新鲜事"></textarea>`),
  )
  site.memberRoute(`/${creatorHost}${LIST_PATH}`, (_c, login) =>
    backOffice(
      login,
      html`<div class="first-page">
        <div class="read-info-editor">
          ${variants.has('real-name-on-list') ? UNVERIFIED : ENTRY}
        </div>
        ${content.postsOf(login.account.id).map(card)}
      </div>`,
    ),
  )
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${IMAGE_HOST}/images03/20240501/${id}.png`,
    postAddress: ({ id, accountId }) => `https://${articleHost}/a/${id}_${accountId}`,
    objection,
  })
  site.uploadedFiles(`/${IMAGE_HOST}/*`)
  site.postPages(`/${articleHost}/a/:name`, articlePage, (c) => c.req.param('name')?.split('_')[0])
}

const ENTRY = raw(
  `<button class="publish-btn primary" report-attr='{"code":"content-button-publish"}'>发布内容</button>`,
)
const UNVERIFIED = html`<a href="${SHORT_POST_PATH}">发布内容</a> <button>去实名认证</button>`

function objection({ title, fields }: Writing): string | undefined {
  if (title.trim().length < SHORTEST_TITLE) return '标题须为 5-72 个字'
  return fields?.declaration ? undefined : '请选择必选声明'
}

function card({ id, title, review, publishedAt, url }: Post): Html {
  const address = review === 'passed' ? url : `/mpfe/v4/contentManagement/news/preview?id=${id}`
  return html`<div class="article-content post-card">
    <div class="article-content-info">
      <h3 class="title">
        <a href="${address}" target="_blank">${title}</a>
        <span class="date-common muted">${beijingMinute(publishedAt)}</span>
      </h3>
    </div>
    <div class="status"><span class="status-view-icon">${REVIEW_WORDS[review]}</span></div>
  </div>`
}

function articlePage({ title, body }: Post): SitePage {
  return {
    title: `${title}_搜狐网`,
    body: html`<div class="text-title"><h1>${title}</h1></div>
      <article class="article" id="mp-editor">${raw(body)}</article>`,
  }
}
