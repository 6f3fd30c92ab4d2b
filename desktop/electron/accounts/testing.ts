import type { Session } from 'electron'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { sessionRequest, SessionReply } from '../core/session-request.ts'
import type { BrowserCookie } from './outside-windows/browser-cookie.ts'
import type { OutsideSessions } from './outside-windows/outside-sessions.ts'

/** A browser session without a browser: it keeps the cookies that it is given until it is wiped. */
export function fakeSession(cookies: BrowserCookie[] = []) {
  const session = {
    cookies: {
      get: async () => [...cookies],
      set: async (cookie: BrowserCookie) => void cookies.push(cookie),
    },
    setUserAgent() {},
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},
    on() {},
    webRequest: { onBeforeSendHeaders() {} },
    clearStorageData: async () => void (cookies.length = 0),
  }
  return session as unknown as Session
}

/** Browser sessions that each begin with these cookies and lose them in the end. */
export function fakeSessions(cookies?: BrowserCookie[]): Pick<OutsideSessions, 'borrow'> {
  return {
    async borrow() {
      const session = fakeSession(cookies)
      return { session, release: () => session.clearStorageData() }
    },
  }
}

/** The cookies by which each platform knows a login. */
const LOGIN_COOKIES: Record<PlatformKey, [domain: string, ...names: string[]]> = {
  zhihu: ['zhihu.com', 'z_c0'],
  sohu: ['sohu.com', 'ppinf'],
  netease: ['163.com', 'NTES_SESS'],
  xiaohongshu: ['xiaohongshu.com', 'web_session'],
  ctrip: ['ctrip.com', 'cticket'],
  toutiao: ['toutiao.com', 'sessionid'],
  baijiahao: ['baidu.com', 'BDUSS'],
  dayu: ['dayu.com', 'sid'],
  wechat_mp: ['mp.weixin.qq.com', 'slave_sid', 'bizuin'],
  bilibili: ['bilibili.com', 'SESSDATA', 'DedeUserID'],
  csdn: ['csdn.net', 'UserToken', 'UserInfo'],
  douyin: ['douyin.com', 'sessionid'],
}

/** A login of the platform, complete as far as its cookies tell. */
export function storedLogin(platform: PlatformKey): BrowserCookie[] {
  const [domain, ...names] = LOGIN_COOKIES[platform]
  return names.map((name) => ({ name, value: '7', domain: `.${domain}`, path: '/' }))
}

/** What a platform's server answers: JSON, unless the body is a text. */
export function platformReply(body: unknown, status = 200, headers = {}): SessionReply {
  const isPage = typeof body === 'string'
  const type = isPage ? 'text/html; charset=utf-8' : 'application/json'
  return {
    status,
    headers: new Headers({ 'content-type': type, ...headers }),
    text: isPage ? body : JSON.stringify(body),
  }
}

/** A platform's server that answers every request with this. */
export function platformServer(reply: SessionReply | Error): typeof sessionRequest {
  return async () => {
    if (reply instanceof Error) throw reply
    return reply
  }
}
