import { raw } from 'hono/html'
import { NETEASE } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addBackOffice, MENU } from './netease-back-office.ts'

const { creatorHost, loginDomains } = NETEASE
const SIGN_IN = `/${creatorHost}/login.html`
/** Whoever was on the way to a part of the site when asked to sign in gets there afterwards. */
const RESUME = raw(`<script>if (location.hash) location.replace('/' + location.hash)</script>`)

/** The site is one page, which tells its parts by their fragment. */
export function netease(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('网易号', model, 'NTES_SESS')
  // The back office appears under the address of the sign-in page, and stays there.
  site.routes.get(SIGN_IN, async (c, next) => {
    if (!c.var.login) return next()
    return c.html(site.memberPage('创作者后台', c.var.login, MENU, RESUME))
  })
  site.signIn({
    at: SIGN_IN,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ NTES_SESS: number }),
    home: `https:/${SIGN_IN}`,
  })
  addBackOffice(site, model)
  site.routes.get(`/${creatorHost}/wemedia/navinfo.do`, (c) => {
    const account = c.var.login?.account
    return account
      ? c.json({ code: 1, data: { wemediaId: `W${account.id}`, tname: account.name } })
      : c.json({ code: 100_021, data: null, msg: '请登录' })
  })
  return site
}
