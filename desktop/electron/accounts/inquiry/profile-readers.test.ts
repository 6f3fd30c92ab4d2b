import { expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { sessionRequest } from '../../core/session-request.ts'
import { mediaAccountDigest } from '../vault/account-identity.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { createApiIdentityInspector } from './login-inspector.ts'
import {
  readPlatformAccountIdentityHash,
  readPlatformProfileName,
  type ApiIdentityPlatform,
} from './profile-readers.ts'
import { platformProfileName } from './profile-replies.ts'
import { fakeSession, platformReply, platformServer } from '../testing.ts'

const WECHAT_PAGE = 'https://mp.weixin.qq.com/cgi-bin/home?t=home/index&token=12345'
const dayuPage = (config: object) =>
  `<script>var globalConfig = ${JSON.stringify(config)};</script>`
const ctripAccount = (account: object, errors: object[] = []) => ({
  ResponseStatus: { Ack: 'Success', Errors: errors },
  userInfo: account,
})

test.each<[PlatformKey, unknown, string | undefined]>([
  ['zhihu', { name: '示例' }, '示例'],
  ['bilibili', { code: 0, data: { isLogin: true, uname: '示例' } }, '示例'],
  ['bilibili', { code: 0, data: { isLogin: false, uname: '示例' } }, undefined],
  ['baijiahao', { errno: 0, data: { user: { name: '示例' } } }, '示例'],
  ['toutiao', { code: 0, data: { media: {}, user: { screen_name: '示例' } } }, '示例'],
  ['toutiao', { code: 0, data: { media: { name: '' }, user: { screen_name: '示例' } } }, undefined],
  ['xiaohongshu', { success: true, data: { userName: null, nickName: '示例' } }, '示例'],
  ['xiaohongshu', { success: true, result: -100, data: { userName: '示例' } }, undefined],
  ['douyin', { status_code: 0, user: { nickname: '示例' } }, '示例'],
  ['csdn', { code: 200, data: { username: '示例' } }, '示例'],
  ['netease', { code: 1, data: { wuid: 7, tname: '示例' } }, '示例'],
  ['ctrip', ctripAccount({ uid: 'M1', userName: '示例' }), '示例'],
  ['ctrip', ctripAccount({ uid: 'M1', userName: '示例' }, [{}]), undefined],
  ['dayu', dayuPage({ isLogin: true, wmid: 'w', weMediaName: '示例' }), '示例'],
  ['wechat_mp', 'nick_name: "\\u793a例", nick_name : "示例"', '示例'],
  ['wechat_mp', 'nick_name: "示例", nick_name: "别人"', undefined],
  ['wechat_mp', 'user_nick_name: "示例"', undefined],
])('%s tells the name in %j', async (platform, body, name) => {
  const request = platformServer(platformReply(body))
  expect(await readPlatformProfileName(fakeSession(), platform, WECHAT_PAGE, { request })).toBe(
    name,
  )
})

test.each<[PlatformKey, string]>([
  ['wechat_mp', 'https://mp.weixin.qq.com/'],
  ['sohu', 'https://mp.sohu.com/'],
])('%s is not asked without what its request needs', async (platform, address) => {
  const request = vi.fn<typeof sessionRequest>()
  await readPlatformProfileName(fakeSession(), platform, address, { request })
  expect(request).not.toHaveBeenCalled()
})

test("CSDN's cookies tell the name when its server doesn't, but only beside a login", async () => {
  const cookie = (name: string, value = 'x'): BrowserCookie => ({
    name,
    value,
    domain: '.csdn.net',
  })
  const nick = cookie('UserNick', encodeURIComponent('示例'))
  const request = platformServer(platformReply('', 302))
  const nameFrom = (...cookies: BrowserCookie[]) =>
    readPlatformProfileName(fakeSession(cookies), 'csdn', '', { request })
  expect(await nameFrom(cookie('UserToken'), cookie('UserInfo'), nick)).toBe('示例')
  expect(await nameFrom(cookie('UserToken'), nick)).toBeUndefined()
})

test.each([
  [' 净水\u200b \n 研发 ', '净水 研发'],
  ['e\u0301', 'é'],
  ['x'.repeat(60), 'x'.repeat(60)],
  ['x'.repeat(61), undefined],
  ['\u202e \t', undefined],
  [7, undefined],
])('the name %j is shown as %j', (value, name) => {
  expect(platformProfileName(value)).toBe(name)
})

test.each<[ApiIdentityPlatform, unknown, string | undefined]>([
  ['zhihu', { id: 'AB'.repeat(16) }, 'ab'.repeat(16)],
  ['zhihu', { id: 'ab' }, undefined],
  ['toutiao', { code: 0, data: { user: { id: 123 } } }, '123'],
  ['toutiao', { code: 1, data: { user: { id: 123 } } }, undefined],
  ['baijiahao', { errno: 0, data: { user: { userid: '123' } } }, '123'],
  ['xiaohongshu', { result: 0, data: { userId: 'u-1' } }, 'u-1'],
  ['xiaohongshu', { result: 0, data: { userId: 1.5 } }, undefined],
])('%s tells the account in %j', async (platform, body, id) => {
  const request = platformServer(platformReply(body))
  expect(await readPlatformAccountIdentityHash(fakeSession(), platform, { request })).toBe(
    id && mediaAccountDigest(platform, id),
  )
})

test('a window asks once whose login it holds, and meanwhile knows nothing of another one', async () => {
  const request = vi.fn<typeof sessionRequest>(
    platformServer(platformReply({ id: 'a'.repeat(32) })),
  )
  const inspector = createApiIdentityInspector(fakeSession(), 'zhihu', { request })
  const login = [{ name: 'z_c0', value: '1' }]
  const known = { ready: false, identityHash: mediaAccountDigest('zhihu', 'a'.repeat(32)) }
  const first = inspector.inspect(login)
  expect(await inspector.inspect([{ name: 'z_c0', value: '2' }])).toBeUndefined()
  expect(await first).toEqual(known)
  expect(await inspector.inspect(login)).toEqual(known)
  expect(request).toHaveBeenCalledTimes(1)
})
