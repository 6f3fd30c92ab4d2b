/*
 * Assembles this platform's site: sign-in first, then the back office and the articles, all on the
 * same site object and model.
 */
import { html } from 'hono/html'
import { WECHAT_MP } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { backOfficePath, HOME_PAGE } from './page/paths.ts'
import { addArticles } from './wechat-mp-articles.ts'
import { addBackOffice } from './wechat-mp-back-office.ts'

const { creatorHost, loginDomains } = WECHAT_MP

export function wechatMp(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('微信公众平台', model, 'slave_sid')
  site.signIn({
    at: `/${creatorHost}/`,
    domain: loginDomains[0],
    // Account 3 with number 7 gets slave_sid 7, slave_user gh_3 and bizuin 3.
    cookies: ({ account, number }) => ({
      slave_sid: number,
      slave_user: `gh_${account.id}`,
      bizuin: account.id,
    }),
    // Depends on the login, because the home page opens only with that login's number as its
    // token.
    home: ({ number }) => `https://${creatorHost}${backOfficePath(HOME_PAGE, number)}`,
    byPhone: true,
    greeting: html`<nav><span>登录</span><span>使用账号登录</span></nav>`,
  })
  addBackOffice(site, model)
  addArticles(site, model)
  return site
}
