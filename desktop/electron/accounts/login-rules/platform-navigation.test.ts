import { expect, test } from 'vitest'
import {
  allowedAuthNavigation,
  createPlatformNavigationPolicy,
  upgradedAuthNavigation,
} from './platform-navigation.ts'

test.each([
  ['https://mp.sohu.com/home', true],
  ['https://mp.sohu.com:443/home', true],
  ['https://open.weixin.qq.com/connect/qrconnect', true],
  ['https://sub.open.weixin.qq.com/', false],
  ['https://mp.sohu.com:8443/', false],
  ['https://sohu.com@evil.example/', false],
  ['https://user@mp.sohu.com/', false],
  ['http://mp.sohu.com/', false],
  ['https://notsohu.com/', false],
  ['mp.sohu.com', false],
])('a window of Sohu may show %s: %s', (address, allowed) => {
  expect(allowedAuthNavigation('sohu', address)).toBe(allowed)
})

test.each([
  ['baijiahao', 'http://baijiahao.baidu.com/a?b#c', 'https://baijiahao.baidu.com/a?b#c'],
  ['baijiahao', 'http://baijiahao.baidu.com:8080/', undefined],
  ['baijiahao', 'http://me@baijiahao.baidu.com/', undefined],
  ['baijiahao', 'http://passport.baidu.com/', undefined],
  ['baijiahao', 'https://baijiahao.baidu.com/', undefined],
  ['zhihu', 'http://www.zhihu.com/', undefined],
])('%s: %s becomes %s', (platform, address, upgraded) => {
  expect(upgradedAuthNavigation(platform, address)).toBe(upgraded)
})

test('plain http to the creator host of Baijiahao leaves as https or not at all', () => {
  type Answer = (response: { redirectURL?: string; cancel?: boolean }) => void
  let ask: (request: { url: string }, answer: Answer) => void = () => {}
  const onBeforeRequest = (_filter: unknown, listener: typeof ask) => void (ask = listener)
  const allow = createPlatformNavigationPolicy(
    { webRequest: { onBeforeRequest } } as never,
    'baijiahao',
  )
  const answers: unknown[] = []
  for (const url of ['http://baijiahao.baidu.com/a', 'http://baijiahao.baidu.com:8080/a']) {
    ask({ url }, (answer) => answers.push([allow(url), answer]))
  }
  expect(answers).toEqual([
    [true, { redirectURL: 'https://baijiahao.baidu.com/a' }],
    [false, { cancel: true }],
  ])
})
