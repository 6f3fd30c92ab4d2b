import { DOUBAO } from '../../desktop/electron/core/settings/engines.ts'
import { PlatformSite } from '../platform-site.ts'
import { addChat } from './chat-routes.ts'
import type { EngineModel } from './engine-model.ts'

const { startAddress, chatHosts, loginDomains } = DOUBAO
const [host] = chatHosts

export function doubao(model: EngineModel): PlatformSite {
  const site = new PlatformSite('豆包', model, 'sessionid')
  site.signIn({
    at: `/${host}/login`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ sessionid: number, sid_guard: `guard-${number}` }),
    home: startAddress,
  })
  addChat(site, model, {
    host,
    title: '豆包',
    script: 'doubao.ts',
    paths: ['/chat', '/chat/', '/chat/:id'],
    signInAddress: `https://${host}/login`,
  })
  site.routes.get(`/${host}/passport/account/info/v2/`, (c) => {
    const account = c.req.query('aid') === '497858' && c.var.login?.account
    return account
      ? c.json({ message: 'success', data: { user_id: Number(account.id) } })
      : c.json({ message: 'error', data: { error_code: 13, description: '会话过期，请重新登录' } })
  })
  return site
}
