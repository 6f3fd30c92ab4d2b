import { expect, test } from 'vitest'
import type { PageState } from '../page-contract.ts'
import { sampleLogin, samplePage } from '../testing.ts'
import { engineNavigation } from './engine-catalogue.ts'
import { engineCookies } from './engine-cookies.ts'
import { inspectEngineSession } from './engine-session.ts'
import { captureEngineState, engineState, type EngineState } from './engine-state.ts'

const LOGIN = sampleLogin('deepseek')
const entries = (prefix: string, count: number, value = '1') =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`${prefix}${index}`, value]))

test.each([
  ['https://chat.deepseek.com:443/a', true, true],
  ['https://login.deepseek.com/', true, false],
  ['https://notdeepseek.com/', false, false],
  ['https://chat.deepseek.com./', false, false],
  ['https://chat.deepseek.com:8443/', false, false],
  ['https://me@chat.deepseek.com/', false, false],
  ['http://chat.deepseek.com/', false, false],
])('%s: for a login %s, as a chat page %s', (address, login, page) => {
  expect([
    engineNavigation('deepseek', address),
    engineNavigation('deepseek', address, false),
  ]).toEqual([login, page])
})

const partition = (topLevelSite: string) => ({
  partitionKey: { topLevelSite, hasCrossSiteAncestor: true },
})

test.each([
  [{ domain: '.QQ.com', sourcePort: -1, expirationDate: 1.5 }, true],
  [{ domain: '.tencent.com', ...partition('https://tencent.com') }, true],
  [{ domain: 'tencent.com', hostOnly: true }, false],
  [{ domain: '.cloud.tencent.com' }, false],
  [{ value: '' }, false],
  [{ path: 'chat' }, false],
  [{ sourcePort: 0 }, false],
  [{ expirationDate: 1 }, false],
  [{ partitionKeyOpaque: true }, false],
  [partition('https://elsewhere.example'), false],
])("Yuanbao's cookie with %o is kept: %s", (changes, isKept) => {
  const cookie = { name: 'a', value: '1', domain: 'yuanbao.tencent.com', path: '/', ...changes }
  expect(engineCookies('yuanbao', [{ ...cookie, size: 2 }], 1000)).toEqual(isKept ? [cookie] : [])
})

test.each([
  ['an origin with a path', { origin: `${LOGIN.origin}/` }, '引擎登录存储无效'],
  ['the origin of a login page', { origin: 'https://login.deepseek.com' }, '引擎登录存储无效'],
  ['too many entries', { localStorage: entries('a', 501) }, '引擎登录存储无效'],
  ['too many bytes', { sessionStorage: entries('a', 4, 'x'.repeat(2 ** 20)) }, '引擎登录存储过大'],
])('a state with %s is refused', (_case, changes, message) => {
  expect(() => engineState('deepseek', { ...LOGIN, ...changes })).toThrow(message)
})

test('a capture gives up caches before any part of the login, and fails rather than lose one', () => {
  const capture = (localStorage: object, sessionStorage = {}) =>
    captureEngineState('deepseek', { ...LOGIN, localStorage, sessionStorage })
  const login = { user_session: '1', x_sid: '1' }
  const crowded = capture({
    ...entries('a', 600),
    sidebar: '1',
    csrfToken: '1',
    session_cache: '1',
    ...login,
  })
  expect(crowded.localStorage).toEqual({ ...login, ...entries('a', 498) })

  const large = 'x'.repeat(2 ** 20)
  const { localStorage, sessionStorage } = capture(entries('a', 5, large), { token: large })
  expect([Object.keys(localStorage), Object.keys(sessionStorage)]).toEqual([
    ['a0', 'a1'],
    ['token'],
  ])
  expect(() => capture(entries('token', 501))).toThrow('认证数据超出保存范围')
  expect(() => capture({ token: `${large}x` })).toThrow('认证数据超出保存范围')
})

test.each<[string, Partial<EngineState>, Partial<PageState>, boolean]>([
  ['a name and a cookie', {}, {}, true],
  ['a name and a stored token', { cookies: [], localStorage: { token: 'a' } }, {}, true],
  ['a control to log out', { cookies: [] }, { identity: false, logout: true }, true],
  ['a cookie without a name', {}, { identity: false }, false],
  ['a void token', { cookies: [], localStorage: { token: 'null', guestToken: 'a' } }, {}, false],
  ['a cookie of another path', { cookies: [{ ...LOGIN.cookies[0]!, path: '/api' }] }, {}, false],
  ['a login path', {}, { url: `${LOGIN.origin}/x/Sign_in`, logout: true }, false],
  ['a challenge', {}, { challenge: true }, false],
])('%s', (_case, state, page, expected) => {
  expect(
    inspectEngineSession('deepseek', { ...LOGIN, ...state }, samplePage('deepseek', page)),
  ).toBe(expected)
})
