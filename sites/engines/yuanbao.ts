import { YUANBAO } from '../../desktop/electron/core/settings/engines.ts'
import { PlatformSite } from '../platform-site.ts'
import { addChat } from './chat-routes.ts'
import type { EngineModel } from './engine-model.ts'

const { startAddress, chatHosts, parentCookieDomain } = YUANBAO
const [host] = chatHosts

export function yuanbao(model: EngineModel): PlatformSite {
  const site = new PlatformSite('腾讯元宝', model, 'hy_token')
  site.signIn({
    at: `/${host}/login`,
    domain: parentCookieDomain,
    cookies: ({ number, account }) => ({ hy_token: number, hy_user: account.id }),
    home: startAddress,
    byPhone: true,
  })
  addChat(site, model, {
    host,
    title: '腾讯元宝',
    script: 'yuanbao.ts',
    paths: ['/chat/', '/chat/:agent/:id'],
    signInAddress: `https://${host}/login`,
  })
  site.routes.get(`/${host}/api/getuserinfo`, (c) => {
    const { login } = c.var
    return login && c.req.header('x-token') === login.number
      ? c.json({ userId: login.account.id })
      : c.json({ error: { code: '20000', message: 'token expired' } }, 401)
  })
  return site
}
