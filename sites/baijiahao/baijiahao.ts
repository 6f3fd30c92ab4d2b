import { BAIJIAHAO } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './baijiahao-articles.ts'

const { creatorHost, loginDomains } = BAIJIAHAO
const SIGN_IN = `/${creatorHost}/builder/theme/bjh/login`

export function baijiahao(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('百家号', model, 'BDUSS')
  site.signIn({
    at: SIGN_IN,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ BDUSS: number, STOKEN: `stoken-${number}` }),
    home: `https://${creatorHost}/builder/rc/home`,
  })
  // The secure entry sends visitors on over plain http.
  site.routes.get(`/${creatorHost}/`, async (c, next) =>
    c.var.login ? next() : c.redirect(`http:/${SIGN_IN}`),
  )
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/`]: '百家号',
    [`/${creatorHost}/builder/rc/home`]: '首页',
    [`/${creatorHost}/builder/rc/content/`]: '内容管理',
    [`/${creatorHost}/builder/rc/edit`]: '发布图文',
  })
  site.routes.get(`/${creatorHost}/builder/app/appinfo`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ errno: 0, data: { user: { userid: Number(account.id), name: account.name } } })
      : c.json({ errno: 10_001_401, errmsg: '用户未登录' })
  })
  return site
}
