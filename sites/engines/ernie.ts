import { raw } from 'hono/html'
import { ERNIE } from '../../desktop/electron/core/settings/engines.ts'
import { PlatformSite } from '../platform-site.ts'
import { addChat } from './chat-routes.ts'
import type { EngineModel } from './engine-model.ts'

const { startAddress, chatHosts, loginDomains, accountHost } = ERNIE
const [host] = chatHosts

export function ernie(model: EngineModel): PlatformSite {
  const site = new PlatformSite('文心一言', model, 'BDUSS')
  site.signIn({
    at: `/${accountHost}/v2/login`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ BDUSS: number, STOKEN: `stoken-${number}` }),
    home: startAddress,
  })
  addChat(site, model, {
    host,
    title: '文心一言',
    script: 'ernie.ts',
    paths: ['/', '/search/:id'],
    signInAddress: `https://${accountHost}/v2/login`,
    // Wenxin has no interface for the account: its start page tells who is there.
    head(c) {
      const data = JSON.stringify({ userInfo: { isUserLogin: c.var.login ? 1 : 0 } })
      return raw(`<script type="application/json" name="aiTabFrameBaseData">${data}</script>`)
    },
  })
  return site
}
