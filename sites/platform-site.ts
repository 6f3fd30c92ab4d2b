import { Hono, type Context } from 'hono'
import { setCookie } from 'hono/cookie'
import { html, raw } from 'hono/html'
import { parse } from 'hono/utils/cookie'
import { sitePage, type Html, type SitePage } from './kit/page-look.ts'
import type { Post } from './kit/platform-content.ts'
import { routeOf } from './kit/request-log.ts'
import type { Site } from './kit/site.ts'
import type { Login, PlatformModel } from './platform-model.ts'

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
  /** The platform's own words above the form, where its page is known by them. */
  greeting?: Html
}

type Answer<T> = T | Promise<T>

const MONTH_S = 30 * 24 * 60 * 60
const OLD_MS = 60_000
const PHONE_PAGE = '/account/phone'

/**
 * The stand-in of a platform. Its routes begin with their host, as in "/www.zhihu.com/creator", and
 * it answers on every host that they name.
 */
export class PlatformSite implements Site {
  /** For plain desktop browsers only, as a platform's back office is. */
  readonly routes = routesByHost()
  /** For anybody. These are asked first. */
  readonly publicRoutes = routesByHost()

  private readonly name: string
  private readonly model: PlatformModel
  private readonly loginCookie: string
  private signInAddress = ''

  /** `name` is what the platform calls itself; by the value of `loginCookie` it knows a login. */
  constructor(name: string, model: PlatformModel, loginCookie: string) {
    this.name = name
    this.model = model
    this.loginCookie = loginCookie
    for (const routes of [this.publicRoutes, this.routes]) {
      routes.use(async (c, next) => {
        c.set('login', this.loginOf(c.req.raw))
        await next()
      })
      // The server knows what to do with an answer that is to get lost.
      routes.onError((error) => {
        throw error
      })
    }
    this.publicRoutes.notFound((c) => this.routes.fetch(c.req.raw))
    this.publicRoutes.post('/:host/witness/publish-click', (c) => {
      model.content.publishClicks += 1
      return c.body(null, 204)
    })
    this.publicRoutes.get('/:host/witness/first-post', (c) => {
      const [post] = model.content.posts
      const isOld = post && model.clock() - post.publishedAt.getTime() > OLD_MS
      return c.json(isOld ? { title: post.title, url: post.url } : null)
    })
    this.routes.use(async (c, next) =>
      isDesktopBrowser(c) ? next() : c.json({ code: 10_001, message: '环境异常' }, 403),
    )
  }

  get hosts(): readonly string[] {
    const routes = [...this.routes.routes, ...this.publicRoutes.routes]
    const hosts = routes.map(({ path }) => path.split('/')[1] ?? '')
    return [...new Set(hosts)].filter((host) => host.includes('.'))
  }

  fetch(request: Request): Answer<Response> {
    return this.publicRoutes.fetch(request)
  }

  endSession(request: Request): void {
    const login = this.loginOf(request)
    login?.account.logins.delete(login.number)
  }

  /** Adds the page on which people sign in. Those who did so before are sent on. */
  signIn({ at, domain, cookies, home, byPhone = false, greeting = '' }: SignIn): void {
    const { model, name: platform } = this
    const form = html`${greeting}${byPhone ? CODE_FORM : NAME_FORM}${SENDS_IN_BACKGROUND}`
    const homeOf = (login: Login) => (typeof home === 'string' ? home : home(login))

    this.routes.use(async (c, next) => {
      const { login } = c.var
      if (!login || !model.asksForPhone || login.account.hasPhone) return next()
      if (!c.req.path.endsWith(PHONE_PAGE)) {
        const isPage = c.req.header('sec-fetch-dest') === 'document'
        return isPage ? c.redirect(new URL(PHONE_PAGE, homeOf(login)).href) : next()
      }
      if (c.req.method === 'GET') return c.html(page(`绑定手机 - ${platform}`, PHONE_FORM))
      login.account.hasPhone = true
      return c.json({ home: homeOf(login) })
    })
    this.signInAddress = addressOf(at)
    this.routes.get(at, (c) => {
      if (c.var.login) return c.redirect(homeOf(c.var.login))
      // Every visitor gets cookies; they prove nothing.
      setCookie(c, 'visitor', 'somebody', { domain, secure: true, maxAge: MONTH_S })
      return c.html(page(`登录 - ${platform}`, form))
    })
    this.routes.post(at, async (c) => {
      const { name } = await c.req.parseBody()
      const login = model.signIn(typeof name === 'string' && name ? name : model.phoneAccount)
      if (!login) return c.json({ refusal: '账号已被封禁' }, 403)
      for (const [cookie, value] of Object.entries(cookies(login))) {
        const maxAge = model.loginLastsS
        setCookie(c, cookie, value, { domain, secure: true, httpOnly: true, maxAge })
      }
      return c.json({ home: homeOf(login) })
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

  /** Adds a page of its own making for those who are signed in, such as an editor. */
  memberRoute(route: string, render: (c: PlatformContext, login: Login) => Answer<SitePage>): void {
    this.routes.get(route, async (c) => {
      const { login } = c.var
      return login ? c.html(sitePage(await render(c, login))) : c.redirect(this.signInAddress)
    })
  }

  /** Adds something that an editor posts to: saving, uploading, publishing. Others get a 401. */
  action(route: string, act: (c: PlatformContext, login: Login) => Answer<Response>): void {
    this.routes.post(route, (c) => {
      this.model.content.writingRequests.push(routeOf(c.req.raw))
      return c.var.login ? act(c, c.var.login) : c.json({ code: 401, message: '请先登录' }, 401)
    })
  }

  /** Shows posts that have passed, at a route with `:id`. Of the others only their author hears. */
  postPages(
    route: string,
    render: (post: Post, c: PlatformContext) => SitePage,
    idOf = (c: PlatformContext) => c.req.param('id'),
  ): void {
    const { content } = this.model
    this.publicRoutes.get(route, (c) => {
      const post = content.findPost(idOf(c) ?? '')
      if (post?.review === 'passed') return c.html(sitePage(render(post, c)))
      if (!post || post.review === 'removed' || post.accountId !== c.var.login?.account.id) {
        return c.html(page('内容不存在', ''), 404)
      }
      if (content.showsUnreviewedToAuthor) return c.html(sitePage(render(post, c)))
      return c.html(page(post.review === 'pending' ? '内容正在审核' : '内容未通过审核', ''))
    })
  }

  /** Serves uploads at a route whose addresses hold their id, whatever stands around it. */
  uploadedFiles(route: string): void {
    this.publicRoutes.get(route, (c) => {
      const upload = this.model.content.findUpload(c.req.url)
      if (!upload) return c.body(null, 404)
      const headers = { 'content-type': upload.type, 'access-control-allow-origin': '*' }
      return c.body(upload.bytes, 200, headers)
    })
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

  private loginOf({ headers }: Request): Login | undefined {
    return this.model.findLogin(parse(headers.get('cookie') ?? '')[this.loginCookie])
  }
}

type Link = readonly [address: string, text: string]

function routesByHost(): Hono<PlatformEnv> {
  return new Hono<PlatformEnv>({
    getPath(request) {
      const { hostname, pathname } = new URL(request.url)
      return `/${hostname}${pathname}`
    },
  })
}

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
  <p><input name="name" placeholder="随便填一个名字" autocomplete="off" /></p>
  <p><button>登录</button></p>
</form>`

const CODE_FORM = html`<form method="post">
  <p class="code">二维码</p>
  <p>请用手机扫码登录</p>
  <p><input name="name" placeholder="随便填一个名字" autocomplete="off" /></p>
  <p><button>手机已扫码并确认</button></p>
</form>`

/** No page of a platform sends its form as a browser would: it asks, and then leads on by itself. */
const SENDS_IN_BACKGROUND = raw(`<script>
  document.forms[0].addEventListener('submit', async (event) => {
    event.preventDefault()
    const reply = await fetch('', { method: 'POST', body: new FormData(event.target) })
    const { home, refusal } = await reply.json()
    if (!home) document.querySelector('h1').textContent = refusal
    else if (new URL(home, location).pathname === location.pathname) location.reload()
    else location.assign(home)
  })
</script>`)

const PHONE_FORM = html`<form method="post">
    <p><input name="phone" placeholder="请输入手机号" autocomplete="off" /></p>
    <p><button>提交</button></p>
  </form>
  ${SENDS_IN_BACKGROUND}`

function page(title: string, content: Html): Html {
  return sitePage({
    title,
    body: html`<h1>${title}</h1>
      ${content}`,
  })
}
