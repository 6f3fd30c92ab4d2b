/*
 * Assembles the Ctrip site from its sign-in, the note routes, a set of titled pages and an
 * endpoint for the member's identity. Signing in sets a single cookie, under the same name that
 * the constructor receives.
 */
import { CTRIP } from '../../desktop/electron/core/settings/platforms.ts'
import type { PlatformModel } from '../platform-model.ts'
import { PlatformSite } from '../platform-site.ts'
import { addNotes } from './ctrip-notes.ts'

const { creatorHost, mobileHost, loginDomains } = CTRIP

export function ctrip(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('携程内容中心', model, 'cticket')
  site.signIn({
    at: `/${creatorHost}/account/login`,
    domain: loginDomains[0],
    cookies: ({ number }) => ({ cticket: number }),
    home: `https://${creatorHost}/home/home`,
  })
  addNotes(site, model)
  site.pages({
    [`/${creatorHost}/home/home`]: '首页',
    [`/${creatorHost}/publish/publishHome`]: '发布',
    [`/${creatorHost}/publish/publishPictureText`]: '写图文',
    [`/${creatorHost}/publish/contentManagement`]: '内容管理',
  })
  site.routes.post(`/${mobileHost}/restapi/soa2/20725/json/getUserInfo`, (c) => {
    const account = c.var.login?.account
    // Besides the login, the request must name the creator host in its cookieOrigin header. Either
    // refusal still has HTTP 200, so callers must read Ack. Account 42 is reported as M42.
    const known = account && c.req.header('cookieOrigin') === `https://${creatorHost}`
    return known
      ? c.json({
          ResponseStatus: { Ack: 'Success', Errors: [] },
          userInfo: { uid: `M${account.id}`, nickName: account.name },
        })
      : c.json({ ResponseStatus: { Ack: 'Failure', Errors: [{ Message: 'uid is empty' }] } })
  })
  return site
}
