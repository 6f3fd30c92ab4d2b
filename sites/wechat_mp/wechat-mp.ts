import { html, raw } from 'hono/html'
import { WECHAT_MP } from '../../desktop/electron/core/settings/platforms.ts'
import type { Login, PlatformModel } from '../platform-model.ts'
import { PlatformSite, type PlatformContext } from '../platform-site.ts'

const { creatorHost, loginDomains } = WECHAT_MP
const BACK_OFFICE = `https://${creatorHost}/cgi-bin`

/** Pages of the back office open only with the login's number in their address. */
export function wechatMp(model: PlatformModel): PlatformSite {
  const site = new PlatformSite('微信公众平台', model, 'slave_sid')
  const address = ({ number }: Login, page: string) =>
    `${BACK_OFFICE}/${page}&token=${number}&lang=zh_CN`
  const show = (c: PlatformContext, title: string) => {
    const { login } = c.var
    if (!login || c.req.query('token') !== login.number) {
      return c.json({ base_resp: { ret: 200_003, err_msg: 'invalid session' } })
    }
    const data = `{ t: "${login.number}", nick_name: ${JSON.stringify(login.account.name)} }`
    return c.html(
      site.memberPage(
        title,
        login,
        [
          [address(login, 'home?t=home/index'), '首页'],
          [address(login, 'appmsg?t=media/appmsg_list&action=list'), '草稿箱'],
        ],
        html`<script>
          var wx = { commonData: { data: ${raw(data)} } }
        </script>`,
      ),
    )
  }

  site.signIn({
    at: `/${creatorHost}/`,
    domain: loginDomains[0],
    cookies: ({ account, number }) => ({
      slave_sid: number,
      slave_user: `gh_${account.id}`,
      bizuin: account.id,
    }),
    home: (login) => address(login, 'home?t=home/index'),
    byPhone: true,
  })
  site.routes.get(`/${creatorHost}/cgi-bin/home`, (c) => show(c, '首页'))
  site.routes.get(`/${creatorHost}/cgi-bin/appmsg`, (c) =>
    show(c, c.req.query('action') === 'edit' ? '写新图文' : '草稿箱'),
  )
  return site
}
