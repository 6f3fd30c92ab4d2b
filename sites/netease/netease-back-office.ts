import { html, raw } from 'hono/html'
import { NETEASE } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingMinute } from '../kit/beijing-time.ts'
import type { Writing } from '../kit/editor-contract.ts'
import type { Html, SitePage } from '../kit/page-look.ts'
import type { Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { Login, PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { creatorHost, articleHost, mobileArticleHost, imageDomains } = NETEASE
const IMAGE_HOST = `dingyue.ws.${imageDomains[0]}`
/** Makes the sixteen letters and digits of an article's address out of its post's id. */
const ID_PREFIX = 'KD0556A'
const CARD = 'src-main-page-ContentManage-Card-index-module-'

export const MENU = [
  ['/#/article-publish', '写文章'],
  ['/subscribe_v4/index.html#/content-manage', '内容管理'],
] as const

const VARIANTS = [
  'confirm-dialog',
  'blank-start',
  'always-blank',
  'enrolment-form',
  'account-offline',
  'result-link',
]

const IMAGE_ICON = `<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18" fill="none" stroke="#333">
  <rect x="1.5" y="2.5" width="15" height="13" rx="2"/><path d="m2 14 5-6 4 4 2-2 3 3"/>
</svg>`

/** The host of one of its scripts can't be reached, and the next script stumbles over that. */
const BLANK_PAGE: SitePage = {
  title: '网易号',
  head: raw(`<script src="https://static.ws.${imageDomains[0]}/vendor.js"></script>
    <script>vendor.start()</script>`),
}

/** The page that holds the editor and the management list, and the public articles. */
export function addBackOffice(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  const backOffice = ({ account }: Login): SitePage => ({
    title: '创作者后台 - 网易号',
    body: html`<header>
        <h1>创作者后台 - 网易号</h1>
        <nav>${MENU.map(([address, text]) => html`<a href="${address}">${text}</a>`)}</nav>
        <p>当前账号：<b id="account">${account.name}</b></p>
      </header>
      <main></main>`,
    script: 'netease/page/back-office.ts',
    data: editorData(model, VARIANTS),
  })

  site.memberRoute(`/${creatorHost}/`, (c, login) => {
    const pastTheCache = c.req.header('cache-control') === 'no-cache'
    const blank = variants.has('always-blank') || (variants.has('blank-start') && !pastTheCache)
    return blank ? BLANK_PAGE : backOffice(login)
  })
  site.memberRoute(`/${creatorHost}/subscribe_v4/index.html`, (_c, login) => backOffice(login))
  site.routes.get(`/${creatorHost}/images/icon_image.svg`, (c) =>
    c.body(IMAGE_ICON, 200, { 'content-type': 'image/svg+xml' }),
  )
  site.routes.get(`/${creatorHost}/wemedia/content/list.do`, (c) => {
    const { login } = c.var
    if (!login) return c.body(null, 401)
    return c.json(content.postsOf(login.account.id).map((post) => String(card(post))))
  })
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${IMAGE_HOST}/article/${id}.png`,
    postAddress: ({ id }) => `https://${articleHost}/dy/article/${ID_PREFIX}${id}.html`,
    objection,
  })
  site.uploadedFiles(`/${IMAGE_HOST}/*`)
  for (const host of [articleHost, mobileArticleHost]) {
    site.postPages(`/${host}/dy/article/:file`, articlePage, (c) =>
      c.req.param('file')?.slice(ID_PREFIX.length, -'.html'.length),
    )
  }
}

function objection({ title, fields }: Writing): string | undefined {
  // Latin letters count half.
  const wide = title.trim().replace(/[ -\u00ff]/gu, '').length
  const length = Math.ceil((title.trim().length + wide) / 2)
  if (length < 5 || length > 64) return '标题须为 5~64 个字'
  return fields?.cover ? undefined : '请设置封面'
}

function card({ title, review, publishedAt, url }: Post): Html {
  return html`<div class="${CARD}card post-card">
    <div class="${CARD}title">
      ${review === 'passed' ? html`<a href="${url}" target="_blank">${title}</a>` : title}
    </div>
    <div class="${CARD}footer muted">
      <span class="${CARD}state">${REVIEW_WORDS[review]}</span>
      <span class="${CARD}ptime">${beijingMinute(publishedAt)}</span>
    </div>
  </div>`
}

function articlePage({ title, body }: Post): SitePage {
  return {
    title: `${title}_网易订阅`,
    body: html`<h1 class="post_title">${title}</h1>
      <div class="post_body">${raw(body)}</div>`,
  }
}
