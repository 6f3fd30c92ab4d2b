import { getCookie, setCookie } from 'hono/cookie'
import { SOHU } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './sohu-articles.ts'

const { creatorHost, loginDomains } = SOHU
const domain = loginDomains[0]

/**
 * One login may have several accounts, and the site knows which one is meant only after its home
 * page has asked. People rest on another page until they go there.
 */
export function sohu(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('搜狐号', model, 'ppinf')
  site.signIn({
    at: `/${creatorHost}/mpfe/v4/login`,
    domain,
    cookies: ({ number }) => ({ ppinf: number, mpToken: `token-${number}` }),
    home: `https://${creatorHost}/`,
  })
  site.routes.get(`/${creatorHost}/home`, async (c, next) => {
    const account = c.var.login?.account
    if (account) {
      const choice = JSON.stringify({ id: Number(account.id), status: 1 })
      setCookie(c, 'mpCreatorId', choice, { domain, secure: true })
    }
    await next()
  })
  // Before the plain pages, whose menu leads to the editor.
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/`]: '欢迎',
    [`/${creatorHost}/home`]: '创作者后台',
    [`/${creatorHost}/mpfe/v4/contentManagement/news/addarticle`]: '发布文章',
  })
  site.routes.get(`/${creatorHost}/mpbp/bp/account/listV2`, (c) => {
    const account = c.var.login?.account
    if (!account || c.req.header('mpToken') !== getCookie(c, 'mpToken')) {
      return c.json({ code: 4_000_003, msg: '未登录' })
    }
    const accountInfos = [{ id: Number(account.id), status: 1, nickName: account.name }]
    return c.json({ code: 2_000_000, data: { data: [{ accountInfos }] } })
  })
  return site
}
