import { getCookie } from 'hono/cookie'
import { QWEN } from '../../desktop/electron/core/settings/engines.ts'
import { PlatformSite } from '../platform-site.ts'
import { addChat } from './chat-routes.ts'
import type { EngineModel } from './engine-model.ts'

const { startAddress, chatHosts, loginDomains, sessionApiHost } = QWEN
const [, host] = chatHosts

export function qwen(model: EngineModel): PlatformSite {
  const site = new PlatformSite('通义千问', model, 'tongyi_sso_ticket')
  site.signIn({
    at: `/${host}/login`,
    domain: loginDomains[1],
    cookies: ({ number }) => ({ tongyi_sso_ticket: number, 'XSRF-TOKEN': `xsrf-${number}` }),
    home: startAddress,
  })
  addChat(site, model, {
    host,
    title: '通义千问',
    script: 'qwen.ts',
    paths: ['/', '/chat', '/chat/:id'],
    signInAddress: `https://${host}/login`,
  })
  site.routes.post(`/${sessionApiHost}/dialog/session/list`, (c) => {
    const isFromChat =
      c.req.header('origin') === `https://${host}` &&
      c.req.header('x-xsrf-token') === getCookie(c, 'XSRF-TOKEN')
    if (!isFromChat) return c.json({ success: false, errorCode: 'FORBIDDEN' }, 403)
    return c.var.login
      ? c.json({ success: true, data: [] })
      : c.json({ success: false, errorCode: 'NOT_LOGIN', errorMsg: '未登录' })
  })
  return site
}
