import { DEEPSEEK } from '../../desktop/electron/core/settings/engines.ts'
import { PlatformSite } from '../platform-site.ts'
import { addChat } from './chat-routes.ts'
import type { EngineModel } from './engine-model.ts'

const { startAddress, chatHosts, loginDomains } = DEEPSEEK
const [host] = chatHosts

export function deepseek(model: EngineModel): PlatformSite {
  const site = new PlatformSite('DeepSeek', model, 'ds_session_id')
  model.pauseMs = 4000
  site.signIn({
    at: `/${host}/sign_in`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ ds_session_id: number }),
    // The page keeps the token in its storage.
    home: ({ number }) => `${startAddress}#token=token-${number}`,
  })
  addChat(site, model, {
    host,
    title: 'DeepSeek',
    script: 'deepseek.ts',
    paths: ['/', '/a/chat/s/:id'],
    signInAddress: `https://${host}/sign_in`,
    turnsGuestsAway: true,
  })
  site.routes.get(`/${host}/api/v0/users/current`, (c) => {
    const { login } = c.var
    const token = c.req.header('authorization')
    if (!token) return c.json({ code: 40_002, msg: 'Missing Token' })
    return login && token === `Bearer token-${login.number}`
      ? c.json({ code: 0, data: { biz_code: 0, biz_data: { id: login.account.id } } })
      : c.json({ code: 40_003, msg: 'Authorization Failed (invalid token)' })
  })
  return site
}
