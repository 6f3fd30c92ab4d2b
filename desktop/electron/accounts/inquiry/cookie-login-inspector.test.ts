import { expect, test } from 'vitest'
import type { SessionReply } from '../../core/session-request.ts'
import { fakeSession, platformReply, platformServer, storedLogin } from '../testing.ts'
import { createCookieLoginInspector } from './cookie-login-inspector.ts'

const ctripUser = { ResponseStatus: { Ack: 'Success' }, userInfo: { uid: 'u7' } }

test.each<['bilibili' | 'csdn' | 'ctrip', SessionReply, boolean]>([
  ['bilibili', platformReply({ code: 0, data: { isLogin: true, mid: 7 } }), true],
  ['bilibili', platformReply({ code: -101 }), false],
  ['ctrip', platformReply(ctripUser), true],
  ['ctrip', platformReply(ctripUser, 503), false],
  ['csdn', platformReply({ status: true }), true],
  [
    'csdn',
    platformReply({ code: 200, status: false, msg: '未登录', data: { nickname: '示例' } }),
    true,
  ],
  ['csdn', platformReply('', 503), false],
])('%s answers %j: known is %s', async (platform, reply, known) => {
  const name = { name: 'UserNick', value: 'stale', domain: '.csdn.net', path: '/' }
  const cookies = [...storedLogin(platform), name]
  const request = platformServer(reply)
  const inspector = createCookieLoginInspector(fakeSession(cookies), platform, { request })
  expect(await inspector.inspect(cookies)).toEqual(known ? { ready: true } : undefined)
})
