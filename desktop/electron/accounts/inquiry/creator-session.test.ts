import { expect, test, vi } from 'vitest'
import type { sessionRequest } from '../../core/session-request.ts'
import type { BrowserCookie } from '../outside-windows/browser-cookie.ts'
import { backendCookies, CreatorSessionInspector, type CreatorPlatform } from './creator-session.ts'
import { fakeSession, platformReply } from '../testing.ts'

const NOW = Date.parse('2026-03-01T00:00:00Z')
const cookie = (fields: Partial<BrowserCookie> = {}): BrowserCookie => ({
  name: 'sid',
  value: 'x',
  domain: '.dayu.com',
  path: '/',
  ...fields,
})

test.each<[string, Partial<BrowserCookie>, boolean]>([
  ['of the domain', {}, true],
  ['of the host alone', { domain: 'mp.dayu.com', hostOnly: true }, true],
  ['of the bare domain alone', { domain: 'dayu.com', hostOnly: true }, false],
  ['of another domain of the login', { domain: '.taobao.com' }, false],
  ['for a folder above the page', { path: '/dashboard' }, true],
  ['for a path that only begins like it', { path: '/dash' }, false],
  ['without a value', { value: '' }, false],
  ['that has expired', { expirationDate: NOW / 1000 }, false],
  ['that is still valid', { expirationDate: NOW / 1000 + 0.5 }, true],
])("a cookie %s reaches Dayu's back office: %j", (_which, fields, reaches) => {
  expect(backendCookies('dayu', [cookie(fields)], NOW)).toHaveLength(reaches ? 1 : 0)
})

const LOGIN: Record<CreatorPlatform, BrowserCookie[]> = {
  dayu: [cookie()],
  douyin: [cookie({ name: 'sessionid', domain: '.douyin.com' })],
  netease: [cookie({ domain: '.netease.com' })],
  sohu: [
    cookie({ name: 'ppinf', domain: '.sohu.com' }),
    cookie({ name: 'mpToken', value: 'token', domain: '.sohu.com' }),
    cookie({ name: 'mpCreatorId', value: '{"id":1,"status":1}', domain: '.sohu.com' }),
  ],
}

function inspect(platform: CreatorPlatform) {
  let nowMs = NOW
  const request = vi.fn<typeof sessionRequest>()
  const inspector = new CreatorSessionInspector(platform, fakeSession(), {
    now: () => nowMs,
    request,
  })
  return {
    request,
    inspector,
    wait: (durationMs: number) => (nowMs += durationMs),
    ask: async (cookies = LOGIN[platform]) => (await inspector.inspect(cookies)).reason,
  }
}

test('nobody is asked about a login without its cookies', async () => {
  const { ask, request } = inspect('douyin')
  expect(await ask([cookie({ name: 'ttwid', domain: '.douyin.com' })])).toBe(
    'douyin_credential_missing',
  )
  expect(request).not.toHaveBeenCalled()
})

const sohuAccounts = { code: 2_000_000, data: { data: [{ accountInfos: [{ id: 1, status: 1 }] }] } }

test.each<[CreatorPlatform, ReturnType<typeof platformReply>, string]>([
  ['douyin', platformReply({ status_code: 0, user: { uid: '7' } }), 'creator_verified'],
  ['netease', platformReply({ code: 1, data: { wuid: 7 } }), 'creator_verified'],
  ['sohu', platformReply(sohuAccounts), 'creator_verified'],
  ['dayu', platformReply('', 302), 'session_rejected'],
  ['netease', platformReply('', 403), 'session_rejected'],
  ['sohu', platformReply('', 302), 'check_unavailable'],
  ['dayu', platformReply({}), 'check_unavailable'],
  ['douyin', platformReply('<html>'), 'check_unavailable'],
  ['netease', platformReply({}, 502), 'check_unavailable'],
])('%s answers %j: %s', async (platform, reply, reason) => {
  const { ask, request } = inspect(platform)
  request.mockResolvedValue(reply)
  expect(await ask()).toBe(`${platform}_${reason}`)
})

test('Sohu gets two of its cookies repeated in headers', async () => {
  const { ask, request } = inspect('sohu')
  request.mockResolvedValue(platformReply(sohuAccounts))
  await ask()
  expect(request.mock.calls[0]![1].headers).toEqual({ mpToken: 'token' })
})

test('an unchanged login is asked about once in five seconds, a changed one at once', async () => {
  const { ask, request, wait } = inspect('dayu')
  request.mockResolvedValue(platformReply('', 302))
  await ask()
  wait(4999)
  await ask()
  expect(request).toHaveBeenCalledTimes(1)
  await ask([cookie({ value: 'renewed' })])
  expect(request).toHaveBeenCalledTimes(2)
  wait(5000)
  await ask([cookie({ value: 'renewed' })])
  expect(request).toHaveBeenCalledTimes(3)
})

test('one request is on its way at a time, and ends with its inspector', async () => {
  const { ask, request, inspector } = inspect('dayu')
  request.mockImplementation(
    (_session, { signal }) =>
      new Promise((_resolve, reject) => {
        signal!.addEventListener('abort', () => reject(signal!.reason as Error))
      }),
  )
  const first = ask()
  expect(await ask()).toBe('dayu_check_unavailable')
  expect(request).toHaveBeenCalledTimes(1)
  inspector.dispose()
  expect(await first).toBe('dayu_check_unavailable')
  request.mockResolvedValue(platformReply('', 302))
  expect(await ask()).toBe('dayu_session_rejected')
})

test.each<[CreatorPlatform, string, number]>([
  ['netease', 'Error', 1],
  ['netease', 'TimeoutError', 2],
  ['sohu', 'Error', 2],
])('%s is asked again at once after a failure, if it can have recovered', async (...row) => {
  const [platform, failure, requests] = row
  const { ask, request } = inspect(platform)
  request.mockRejectedValue(Object.assign(new Error('no answer'), { name: failure }))
  await ask()
  await ask()
  expect(request).toHaveBeenCalledTimes(requests)
})
