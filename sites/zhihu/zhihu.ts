import { ZHIHU } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addArticles } from './zhihu-articles.ts'

const { creatorHost, columnHost, loginDomains } = ZHIHU

export function zhihu(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('知乎', model, 'z_c0')
  site.signIn({
    at: `/${creatorHost}/signin`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ z_c0: number }),
    home: `https://${creatorHost}/creator`,
  })
  addArticles(site, model)
  site.pages({
    [`/${creatorHost}/creator`]: '创作中心',
    [`/${creatorHost}/creator/manage/draft`]: '草稿箱',
    [`/${columnHost}/write`]: '写文章',
  })
  site.routes.get(`/${creatorHost}/api/v4/me`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ id: account.id.padStart(32, '0'), name: account.name })
      : c.json({ error: { code: 100, name: 'AuthenticationInvalidRequest' } }, 401)
  })
  return site
}
