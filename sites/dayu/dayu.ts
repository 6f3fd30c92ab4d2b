import { html, raw } from 'hono/html'
import { DAYU } from '../../desktop/electron/core/settings/platforms.ts'
import { pageReply } from '../kit/page-look.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './dayu-articles.ts'

const { creatorHost, loginDomains, signInHosts } = DAYU

/** The site tells who is signed in only in a script of its dashboard. */
export function dayu(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('大鱼号', model, 'session')
  site.signIn({
    at: `/${creatorHost}/`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ session: number }),
    home: `https://${creatorHost}/dashboard/index`,
  })
  site.routes.get(`/${creatorHost}/dashboard/index`, async (c, next) => {
    const { login } = c.var
    if (!login) return next()
    const { id, name } = login.account
    const config = JSON.stringify({ isLogin: true, wmid: `wm${id}`, weMediaName: name })
    const script = raw(`<script>var globalConfig = ${config};</script>`)
    return c.html(site.memberPage('首页', login, [], script))
  })
  // Whoever comes to the editor with a login that has ended is sent to the account service.
  site.routes.get(`/${creatorHost}/dashboard/article/write`, async (c, next) =>
    c.var.login ? next() : c.redirect(`https://${signInHosts[0]}/relogin`),
  )
  site.routes.get(`/${signInHosts[0]}/relogin`, () =>
    pageReply({ title: '登录已过期', body: html`<a href="https://${creatorHost}/">重新登录</a>` }),
  )
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/dashboard/index`]: '首页',
    [`/${creatorHost}/dashboard/draft`]: '草稿箱',
    [`/${creatorHost}/dashboard/article/write`]: '写文章',
  })
  return site
}
