import { Hono, type Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { html } from 'hono/html'
import type { Login, PlatformModel } from './platform-model.ts'
import type { Site } from './server.ts'

/** What a route knows of a request: who is signed in, if anybody is. */
interface PlatformEnv {
  Variables: { login: Login | undefined }
}
export type PlatformContext = Context<PlatformEnv>

interface SignIn {
  /** The route of the page. */
  at: string
  /** Where its cookies go, with everything below. */
  domain: string
  /** One of them is the login cookie, with the login's number. */
  cookies: (login: Login) => Record<string, string>
  /** Where people get to once they are signed in. */
  home: string | ((login: Login) => string)
  /** People sign in with their phone. A button stands for it. */
  byPhone?: boolean
}

const MONTH_S = 30 * 24 * 60 * 60

/**
 * The stand-in of a platform. Its routes begin with their host, as in "/www.zhihu.com/creator", and
 * it answers on every host that they name.
 */
export class PlatformSite implements Site {
  readonly routes: Hono<PlatformEnv>

  private readonly name: string
  private readonly model: PlatformModel
  private signInAddress = ''

  /** `name` is what the platform calls itself; by the value of `loginCookie` it knows a login. */
  constructor(name: string, model: PlatformModel, loginCookie: string) {
    this.name = name
    this.model = model
    this.routes = new Hono<PlatformEnv>({
      getPath(request) {
        const { hostname, pathname } = new URL(request.url)
        return `/${hostname}${pathname}`
      },
    })
    this.routes.use(async (c, next) => {
      model.requests.push(`${c.req.method} ${c.req.path.slice(1)}`)
      if (!isDesktopBrowser(c)) return c.json({ code: 10_001, message: '环境异常' }, 403)
      c.set('login', model.findLogin(getCookie(c, loginCookie)))
      return next()
    })
  }

  get hosts(): readonly string[] {
    const hosts = this.routes.routes.map(({ path }) => path.split('/')[1] ?? '')
    return [...new Set(hosts)].filter((host) => host.includes('.'))
  }

  fetch(request: Request): Response | Promise<Response> {
    return this.routes.fetch(request)
  }

  /** Adds the page on which people sign in. Those who did so before are sent on. */
  signIn({ at, domain, cookies, home, byPhone = false }: SignIn): void {
    const { model, name: platform } = this
    const form = byPhone ? CODE_FORM : NAME_FORM
    const enter = (c: PlatformContext, login: Login) =>
      c.redirect(typeof home === 'string' ? home : home(login))

    this.signInAddress = addressOf(at)
    this.routes.get(at, (c) => {
      if (c.var.login) return enter(c, c.var.login)
      // Every visitor gets cookies; they prove nothing.
      setCookie(c, 'visitor', 'somebody', { domain, secure: true, maxAge: MONTH_S })
      return c.html(page(`登录 - ${platform}`, form))
    })
    this.routes.post(at, async (c) => {
      const { name } = await c.req.parseBody()
      const login = model.signIn(typeof name === 'string' ? name : model.phoneAccount)
      if (!login) return c.html(page('账号已被封禁', form))
      for (const [cookie, value] of Object.entries(cookies(login))) {
        setCookie(c, cookie, value, { domain, secure: true, httpOnly: true, maxAge: MONTH_S })
      }
      return enter(c, login)
    })
  }

  /** Adds pages with these titles for people who are signed in; others are sent to do so. */
  pages(titles: Record<string, string>): void {
    const links = Object.entries(titles).map(([route, title]) => [addressOf(route), title] as const)
    for (const [route, title] of Object.entries(titles)) {
      this.routes.get(route, (c) =>
        c.var.login
          ? c.html(this.memberPage(title, c.var.login, links))
          : c.redirect(this.signInAddress),
      )
    }
  }

  /** A page that shows whose it is and leads to others. */
  memberPage(
    title: string,
    { account }: Login,
    links: readonly Link[] = [],
    more: Html = '',
  ): Html {
    return page(
      `${title} - ${this.name}`,
      html`<p>当前账号：<b id="account">${account.name}</b></p>
        <nav>${links.map(([address, text]) => html`<a href="${address}">${text}</a> `)}</nav>
        ${more}`,
    )
  }
}

type Html = ReturnType<typeof html> | string
type Link = readonly [address: string, text: string]

/** Platforms turn away whoever isn't plainly a desktop browser, in background requests too. */
function isDesktopBrowser({ req }: PlatformContext): boolean {
  const browser =
    /^Mozilla\/5\.0 \([^)]+\) AppleWebKit\/\S+ \(KHTML, like Gecko\) Chrome\/\S+ Safari\/\S+$/u
  return (
    browser.test(req.header('user-agent') ?? '') &&
    (req.header('sec-ch-ua') ?? '').includes('"Google Chrome"')
  )
}

function addressOf(route: string): string {
  return `https:/${route}`
}

const NAME_FORM = html`<form method="post">
  <p><input name="name" placeholder="手机号或账号" autocomplete="off" /></p>
  <p><button>登录</button></p>
</form>`

const CODE_FORM = html`<form method="post">
  <p class="code">二维码</p>
  <p>请用手机扫码登录</p>
  <p><button>手机已扫码并确认</button></p>
</form>`

function page(title: string, content: Html): Html {
  return html`<!doctype html>
    <html lang="zh">
      <meta charset="utf-8" />
      <title>${title}</title>
      <style>
        body {
          font: 16px sans-serif;
          margin: 60px auto;
          max-width: 640px;
        }
        input,
        button {
          font: inherit;
          padding: 8px 12px;
        }
        .code {
          border: 1px solid;
          width: 160px;
          line-height: 160px;
          text-align: center;
        }
      </style>
      <h1>${title}</h1>
      ${content}
    </html>`
}
