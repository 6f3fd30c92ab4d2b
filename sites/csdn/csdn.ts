/*
 * Assembles the CSDN site from its sign-in, the article routes, a set of titled pages and two JSON
 * endpoints that depend on the login.
 */
import { CSDN } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './csdn-articles.ts'

const { creatorHost, editorHost, signInHost, profileApiHost, messageApiHost, loginDomains } = CSDN

export function csdn(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('CSDN', model, 'UserToken')
  site.signIn({
    at: `/${signInHost}/login`,
    domain: loginDomains[0],
    // The user_ prefix recurs in the profile answer and in the article addresses, so it must
    // change in all of them together. Account 7 is user_7.
    cookies: ({ account, number }) => ({
      UserToken: number,
      UserInfo: `info-${number}`,
      UserName: `user_${account.id}`,
      UserNick: account.name,
    }),
    home: `https://${creatorHost}/`,
  })
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/`]: '创作中心',
    [`/${creatorHost}/mp_blog/manage`]: '内容管理',
    [`/${editorHost}/md`]: '写文章',
  })
  site.routes.get(`/${profileApiHost}/blog-console-api/v1/user/info`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ code: 200, data: { username: `user_${account.id}`, nickname: account.name } })
      : c.json({ code: 401, message: '未登录' }, 401)
  })
  site.routes.post(`/${messageApiHost}/v1/web/message/view/unread`, (c) => {
    // A login isn't enough here: the request must also come from the creator host's pages. Either
    // refusal has HTTP 200 and the string code 1003, unlike the profile endpoint, which answers
    // 401.
    const own = c.req.header('origin') === `https://${creatorHost}`
    return c.var.login && own
      ? c.json({ code: '200', status: true, data: {} })
      : c.json({ code: '1003', status: false, message: 'not logon' })
  })
  return site
}
