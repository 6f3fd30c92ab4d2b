/*
 * Assembles the Bilibili site from its sign-in, the column routes, a set of titled pages and an
 * endpoint that tells who is signed in. The cookie name given to the constructor must also be
 * among the cookies that signing in sets.
 */
import { BILIBILI } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addColumn } from './bilibili-column.ts'

const { creatorHost, articleHost, apiHost, loginDomains } = BILIBILI

export function bilibili(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('哔哩哔哩', model, 'SESSDATA')
  site.signIn({
    at: `/passport.${loginDomains[0]}/login`,
    domain: loginDomains[0],
    cookies: ({ account, number }) => ({ SESSDATA: number, DedeUserID: account.id }),
    home: `https://${creatorHost}/platform/home`,
  })
  addColumn(site, model)
  site.pages({
    [`/${creatorHost}/`]: '创作中心',
    [`/${creatorHost}/platform/home`]: '首页',
    [`/${creatorHost}/platform/upload-manager/opus`]: '图文管理',
    [`/${creatorHost}/york/read-editor`]: '专栏投稿',
    [`/${articleHost}/`]: '主站',
    [`/${articleHost}/v/newbie/entry`]: '转正答题',
  })
  // Both answers come with HTTP 200, so a caller has to look at code or isLogin. The account id
  // must be numeric: otherwise mid becomes NaN, which JSON writes as null.
  site.routes.get(`/${apiHost}/x/web-interface/nav`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ code: 0, data: { isLogin: true, mid: Number(account.id), uname: account.name } })
      : c.json({ code: -101, message: '账号未登录', data: { isLogin: false } })
  })
  return site
}
