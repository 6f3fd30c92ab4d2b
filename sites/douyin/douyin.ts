import { DOUYIN } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addWorks } from './douyin-works.ts'

const { creatorHost, loginDomains } = DOUYIN

export function douyin(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('抖音创作者中心', model, 'sessionid')
  site.signIn({
    at: `/${creatorHost}/`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({
      sessionid: number,
      sessionid_ss: number,
      sid_guard: `guard-${number}`,
    }),
    home: `https://${creatorHost}/creator-micro/home`,
    byPhone: true,
  })
  // Before the plain pages, whose menu leads to these.
  addWorks(site, model)
  site.pages({
    [`/${creatorHost}/creator-micro/content/manage`]: '作品管理',
    [`/${creatorHost}/creator-micro/content/upload`]: '发布图文',
  })
  site.routes.get(`/${creatorHost}/web/api/media/user/info/`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ status_code: 0, user: { uid: account.id, nickname: account.name } })
      : c.json({ status_code: 8, status_msg: '用户未登录' })
  })
  return site
}
