import { expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { SessionReply, sessionRequest } from '../../core/session-request.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { probePlatformSession } from './session-probe.ts'
import { fakeSessions, platformReply, platformServer, storedLogin } from '../testing.ts'

async function probe(
  platformKey: PlatformKey,
  request: typeof sessionRequest,
  cookies: BrowserCookie[] = storedLogin(platformKey),
) {
  const account = { accountId: '', platformKey, cookies }
  const options = { ...account, request, sessions: fakeSessions(), userAgent: '' }
  const { outcome, reason, httpVerified } = await probePlatformSession(options)
  return [outcome, reason, httpVerified]
}

const ctrip = (Ack: string, Message?: string) => ({
  ResponseStatus: { Ack, Errors: Message ? [{ Message }] : [] },
  userInfo: { uid: 'M1' },
})
const refusal = platformReply('', 302)

const READY = ['ready', 'creator_verified', true]
const EXPIRED = ['expired', 'session_rejected', true]
const FALLBACK = ['needs-live-fallback', 'session_rejected', true]
const UNKNOWN = ['probe-error', 'check_unavailable', false]

test.each<[PlatformKey, SessionReply | Error, (string | boolean)[]]>([
  ['zhihu', platformReply({ id: 'a'.repeat(32) }), READY],
  ['zhihu', platformReply({ error: { code: 100 } }, 200), EXPIRED],
  ['zhihu', refusal, EXPIRED],
  ['zhihu', platformReply('', 200), UNKNOWN],
  ['zhihu', new Error('offline'), UNKNOWN],
  ['bilibili', platformReply({ code: 0, data: { isLogin: true, mid: 7 } }), READY],
  ['bilibili', platformReply({ code: -101 }), EXPIRED],
  ['bilibili', platformReply({ code: 0, data: { isLogin: true, mid: 0 } }), UNKNOWN],
  ['toutiao', platformReply({ code: 0, data: { media: { id: 7 } } }), READY],
  ['toutiao', platformReply({ code: 1, message: 'user not login' }), EXPIRED],
  ['toutiao', platformReply({ message: 'not login' }), UNKNOWN],
  ['xiaohongshu', platformReply({ success: true, data: { userId: 7 } }), READY],
  ['xiaohongshu', platformReply({ success: false, code: -1 }), EXPIRED],
  ['baijiahao', platformReply({ errno: 0, data: { user: { userid: 7 } } }), READY],
  ['baijiahao', platformReply({ errno: 10_001_401 }), FALLBACK],
  ['ctrip', platformReply(ctrip('Success')), READY],
  ['ctrip', platformReply(ctrip('Failure', 'uid is empty')), FALLBACK],
  ['ctrip', platformReply(ctrip('Failure', 'busy')), UNKNOWN],
  ['csdn', platformReply({ status: true }), READY],
  ['csdn', platformReply({ code: 1003 }), FALLBACK],
  ['csdn', platformReply({ code: 500 }), ['needs-live-fallback', 'check_unavailable', false]],
  ['csdn', platformReply('busy'), ['needs-live-fallback', 'unread_unavailable', false]],
  ['netease', refusal, EXPIRED],
  ['douyin', platformReply({ status_code: 0, user: {} }), ['expired', 'no_creator', true]],
  ['sohu', platformReply({ code: 1 }), FALLBACK],
  ['dayu', refusal, FALLBACK],
  ['dayu', new Error('offline'), UNKNOWN],
])('%s answers %j: %j', async (platform, reply, [outcome, reason, httpVerified]) => {
  expect(await probe(platform, platformServer(reply))).toEqual([
    outcome,
    `${platform}_${String(reason)}`,
    httpVerified,
  ])
})

test('Baijiahao decides for itself about a login that no window could renew', async () => {
  const login = [{ name: 'STOKEN', value: 'x', domain: '.baidu.com', path: '/' }]
  const request = platformServer(platformReply({ errno: 10_001_401 }))
  expect(await probe('baijiahao', request, login)).toEqual([
    'expired',
    'baijiahao_session_rejected',
    true,
  ])
})

const HOME = '/cgi-bin/home?t=home/index&token=123'

test.each<[string, SessionReply, SessionReply | Error, (string | boolean)[]]>([
  ['the account', moved(HOME), platformReply('nick_name: "示例"'), READY],
  ['its own session', moved(HOME), platformReply('wx.commonData = { token: "123" }'), READY],
  ['another session', moved(HOME), platformReply('wx.commonData = { token: "1234" }'), UNKNOWN],
  ['an ended session', moved(HOME), platformReply('{"ret": 200003}'), FALLBACK],
  ['nothing', moved(HOME), new Error('offline'), UNKNOWN],
  ['a way out', moved('https://example.com/'), platformReply(''), FALLBACK],
  ['a way to sign in', moved('/cgi-bin/bizlogin?token=1'), platformReply(''), FALLBACK],
  [
    'the page for visitors',
    platformReply('QR'),
    platformReply(''),
    ['needs-live-fallback', 'entry_not_redirected', true],
  ],
])('WeChat shows %s', async (_what, entry, home, [outcome, reason, httpVerified]) => {
  const request = vi.fn<typeof sessionRequest>((_session, { url }) =>
    platformServer(url === 'https://mp.weixin.qq.com/' ? entry : home)(_session, {} as never),
  )
  expect(await probe('wechat_mp', request)).toEqual([
    outcome,
    `wechat_mp_${String(reason)}`,
    httpVerified,
  ])
})

function moved(location: string): SessionReply {
  return platformReply('', 302, { location })
}

test('a login whose cookies have run out is over, without a question', async () => {
  const request = vi.fn<typeof sessionRequest>()
  const expired = storedLogin('zhihu').map((cookie) => ({ ...cookie, expirationDate: 1 }))
  expect(await probe('zhihu', request, expired)).toEqual(['expired', 'credential_missing', false])
  expect(request).not.toHaveBeenCalled()
})

test('the platform gets the stored login, and nothing of it stays', async () => {
  const cookies: BrowserCookie[] = []
  let sent: string[] = []
  await probePlatformSession({
    accountId: '',
    platformKey: 'zhihu',
    cookies: storedLogin('zhihu'),
    sessions: fakeSessions(cookies),
    userAgent: '',
    async request() {
      sent = cookies.map(({ name }) => name)
      throw new Error('offline')
    },
  })
  expect([sent, cookies]).toEqual([['z_c0'], []])
})

test('whoever gives up gets no verdict about the login', async () => {
  const caller = new AbortController()
  const verdict = await probePlatformSession({
    accountId: '',
    platformKey: 'dayu',
    cookies: storedLogin('dayu'),
    signal: caller.signal,
    sessions: fakeSessions(),
    userAgent: '',
    async request(_session, { signal }) {
      caller.abort()
      signal!.throwIfAborted()
      return refusal
    },
  })
  expect(verdict.outcome).toBe('aborted')
})
