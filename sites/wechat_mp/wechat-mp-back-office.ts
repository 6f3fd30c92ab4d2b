/*
 * Serves the back office of a logged-in account: home, drafts, the editor and the history of
 * posts. Requests pass through `addPage`, which compares the token in the address with the login's
 * number, so the menu has to carry that number from page to page. The editor is a page of its own
 * with a script and data, while the others share the frame that `show` builds. Variants in the
 * model change what the pages offer.
 */
import { html, raw } from 'hono/html'
import { WECHAT_MP } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingDay, beijingMinute } from '../kit/beijing-time.ts'
import { sitePage, type Html } from '../kit/page-look.ts'
import type { Post, Review } from '../kit/platform-content.ts'
import { editorData } from '../platform-editor.ts'
import type { Login, PlatformModel } from '../platform-model.ts'
import type { PlatformContext, PlatformSite } from '../platform-site.ts'
import { backOfficePath, HISTORY_PAGE, HOME_PAGE } from './page/paths.ts'

/**
 * The page scripts repeat these names in their `hasVariant` calls, so a renaming has to reach both
 * sides. `home-link` is asked for in this module, by the home page.
 */
const VARIANTS = [
  'image-dialog',
  'source-prompt',
  'use-statement',
  'older-use-statement',
  'admin-scan',
  'keyword-prompt',
  'notification-locked',
  'service-account',
  'lands-on-history',
  'home-link',
  'too-long',
]

/**
 * Each `page` already has a query, because `backOfficePath` adds the token with `&` and not with
 * `?`.
 */
const MENU = [
  { id: 'menu_10000', page: HOME_PAGE, text: '首页' },
  { id: 'menu_10125', page: 'appmsg?t=media/appmsg_list&action=list', text: '草稿箱' },
  { id: 'menu_10126', page: HISTORY_PAGE, text: '发表记录' },
  { id: 'new_article', page: 'appmsg?t=media/appmsg_edit&action=edit&type=10', text: '新的创作' },
]

/**
 * A Record over Review, so a new review state doesn't compile until it has its words here.
 */
const STATUS_WORDS: Record<Review, string> = {
  pending: '审核中',
  passed: '已发表',
  rejected: '审核未通过',
  removed: '已删除',
}

const LOOK = raw(`<style>
  a { color: #07a552 }
  .publish_hover_content { display: flex; gap: 24px; padding: 16px 0; border-top: 1px solid #e8eaed }
  .weui-desktop-mass__overview { display: grid; flex: none; width: 150px; color: #646a73 }
</style>`)

/** The home page, the editor and the history of what was published. */
export function addBackOffice(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  // `name` is the path without a query, which is why the drafts and the editor arrive at the same
  // `appmsg` route.
  const addPage = (name: string, render: (login: Login, c: PlatformContext) => Html) =>
    site.routes.get(`/${WECHAT_MP.creatorHost}/cgi-bin/${name}`, (c) => {
      const { login } = c.var
      // A login alone isn't enough: with number 7, the address must have token=7. Otherwise the
      // caller gets a JSON error with HTTP status 200 and no page.
      return login && c.req.query('token') === login.number
        ? c.html(render(login, c))
        : c.json({ base_resp: { ret: 200_003, err_msg: 'invalid session' } })
    })
  // Puts the style, the menu and the login script before the view, which may be left out, as for
  // the drafts.
  const show = (title: string, login: Login, view: Html = '') =>
    site.memberPage(title, login, [], html`${LOOK}${menu(login)}${loginScript(login)}${view}`)

  addPage('home', (login) => {
    // Without the variant the list is empty, and the page shows just its frame.
    const posts = variants.has('home-link') ? content.postsOf(login.account.id) : []
    const passed = posts.filter(({ review }) => review === 'passed')
    return show('首页', login, html`${passed.map((post) => html`<p>${link(post, login)}</p>`)}`)
  })
  addPage('appmsg', (login, c) => {
    // The menu's two `appmsg` entries differ here: action=list stops at the drafts, and
    // action=edit goes on to the editor.
    if (c.req.query('action') !== 'edit') return show('草稿箱', login)
    return sitePage({
      title: '写新图文 - 微信公众平台',
      body: html`<p class="muted">当前账号：<b id="account">${login.account.name}</b></p>
        ${loginScript(login)}`,
      script: 'wechat_mp/page/editor.ts',
      data: editorData(model, VARIANTS),
    })
  })
  // Shows the account's posts in whatever review state they are, unlike the home page, so each
  // card needs its status words.
  addPage('appmsgpublish', (login) =>
    show(
      '发表记录',
      login,
      html`<p><input class="wide" placeholder="输入标题/关键词/内容链接" /></p>
        ${content.postsOf(login.account.id).map((post) => card(post, login, model.clock()))}`,
    ),
  )
}

function menu({ number }: Login): Html {
  return html`<nav>
    ${MENU.map(
      ({ id, page, text }) =>
        html`<a id="${id}" href="${backOfficePath(page, number)}">${text}</a>`,
    )}
  </nav>`
}

function loginScript({ number, account }: Login): Html {
  // `JSON.stringify` adds the quotes and escapes those inside the name. The result has to go in
  // through `raw`, since HTML escaping would turn the quotes into entities and break the script.
  const data = `{ t: "${number}", nick_name: ${JSON.stringify(account.name)} }`
  return html`<script>
    var wx = { commonData: { data: ${raw(data)} } }
  </script>`
}

function card(post: Post, login: Login, now: number): Html {
  return html`<div class="publish_hover_content">
    <div class="weui-desktop-mass__overview">
      <em class="weui-desktop-mass__time">${timeWords(post.publishedAt, now)}</em>
      <span class="weui-desktop-mass__status_text">${STATUS_WORDS[post.review]}</span>
    </div>
    <div class="weui-desktop-mass-appmsg">${link(post, login)}</div>
  </div>`
}

/** It carries the login's number. What hasn't passed has only a temporary address. */
function link({ title, url, review }: Post, { number }: Login): Html {
  // Pending, rejected and removed posts all take the second form. With number 7, a passed one ends
  // in ?token=7&lang=zh_CN.
  const query = review === 'passed' ? `token=${number}&lang=zh_CN` : 'tempkey=preview'
  return html`<a class="weui-desktop-mass-appmsg__title" href="${url}?${query}" target="_blank"
    ><span>${title}</span></a
  >`
}

function timeWords(instant: Date, now: number): string {
  // Replaces the day within the written time by the word for today or yesterday, and older posts
  // keep their date. It depends on `beijingMinute` writing the day exactly as `beijingDay` does,
  // as otherwise nothing is replaced.
  return beijingMinute(instant).replace(beijingDay(now), '今天').replace(beijingDay(now, 1), '昨天')
}
