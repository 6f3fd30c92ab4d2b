/*
 * Assembles one platform's site on a shared model: a sign-in that sets three cookies, the articles
 * from addArticles, a few titled pages and one JSON route that tells who is logged in. Paths start
 * with creatorHost as their first segment, and the finished site goes back to the caller.
 */
import { TOUTIAO } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './toutiao-articles.ts'

const { creatorHost, loginDomains } = TOUTIAO

export function toutiao(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('头条号', model, 'sessionid')
  site.signIn({
    at: `/${creatorHost}/auth/page/login`,
    domain: loginDomains[0],
    // One number fills all three: 7 gives sessionid 7, sessionid_ss 7 and sid_guard guard-7.
    cookies: ({ number }) => ({
      sessionid: number,
      sessionid_ss: number,
      sid_guard: `guard-${number}`,
    }),
    home: `https://${creatorHost}/profile_v4/index`,
  })
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/`]: '头条号',
    [`/${creatorHost}/profile_v4/index`]: '主页',
    [`/${creatorHost}/profile_v4/graphic/articles`]: '作品管理',
    [`/${creatorHost}/profile_v4/graphic/publish`]: '发布文章',
  })
  site.routes.get(`/${creatorHost}/mp/agw/media/get_media_info`, (c) => {
    const account = c.var.login?.account
    // The HTTP status stays 200 here, so a caller has to look at `code` to tell this from success,
    // which has 0.
    if (!account) return c.json({ code: 100_004, message: 'not login' })
    const { id, name } = account
    return c.json({ code: 0, data: { user: { id, screen_name: name }, media: { id, name } } })
  })
  return site
}
