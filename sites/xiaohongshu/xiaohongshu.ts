import { XIAOHONGSHU } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addCreatorCentre } from './creator-centre.ts'
import { addLongForm } from './long-form.ts'

const { creatorHost, loginDomains } = XIAOHONGSHU

export function xiaohongshu(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('小红书', model, `access-token-${creatorHost}`)
  site.signIn({
    at: `/${creatorHost}/login`,
    domain: loginDomains[0],
    cookies: ({ account, number }) => ({
      [`access-token-${creatorHost}`]: number,
      [`x-user-id-${creatorHost}`]: account.id,
      galaxy_creator_session_id: `galaxy-${number}`,
      web_session: `web-${number}`,
    }),
    home: `https://${creatorHost}/new/home`,
  })
  // Before the plain pages, whose menu leads to these.
  addLongForm(site, model)
  addCreatorCentre(site, model)
  site.pages({
    [`/${creatorHost}/`]: '创作服务平台',
    [`/${creatorHost}/new/home`]: '首页',
    [`/${creatorHost}/new/note-manager`]: '笔记管理',
    [`/${creatorHost}/publish/publish`]: '发布笔记',
  })
  site.routes.get(`/${creatorHost}/api/galaxy/user/info`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ result: 0, success: true, data: { userId: account.id, userName: account.name } })
      : c.json({ result: -100, success: false, msg: '登录已过期' })
  })
  return site
}
