import { expect, test } from 'vitest'
import { checkCookie, cookieApplies, parseSetCookie } from './cookie-rules.ts'

const SITE = 'https://www.example.com/account/home'

test.each([
  ['a domain of another site', { domain: 'example.org' }],
  ['a domain that only ends alike', { domain: 'ample.com' }],
  ['a domain that whole countries share', { domain: 'com' }],
  ['a secure cookie from an open address', { url: 'http://www.example.com/', secure: true }],
  ['a cookie for all sites that is not secure', { sameSite: 'no_restriction', secure: false }],
  [
    'a __Host- cookie with a domain',
    { name: '__Host-a', secure: true, path: '/', domain: 'example.com' },
  ],
  ['a __Secure- cookie that is not secure', { name: '__Secure-a' }],
  ['a value with a second attribute inside', { value: '1; Domain=example.com' }],
  ['nothing at all', { name: '', value: '' }],
  ['an address that is none', { url: 'example.com' }],
  ['more than browsers store', { value: 'x'.repeat(4096) }],
] as const)('refuses %s', (_case, details) => {
  expect(() => checkCookie({ url: SITE, name: 'a', value: '1', ...details })).toThrow('refused')
})

test.each([
  ['of one host', {}, { domain: 'www.example.com', hostOnly: true, path: '/account' }],
  [
    'of a domain',
    { domain: 'example.com', path: '/' },
    { domain: '.example.com', hostOnly: false, path: '/' },
  ],
  ['for all sites', { sameSite: 'no_restriction' }, { secure: true }],
] as const)('a cookie %s', (_case, details, expected) => {
  expect(checkCookie({ url: SITE, name: 'a', value: '1', ...details })).toMatchObject(expected)
})

test.each([
  [{ domain: 'www.example.com', path: '/' }, SITE, true],
  [{ domain: 'example.com', path: '/' }, SITE, false],
  [{ domain: '.example.com', path: '/' }, SITE, true],
  [{ domain: '.example.com', path: '/' }, 'https://badexample.com/', false],
  [{ domain: '.example.com', path: '/account' }, SITE, true],
  [{ domain: '.example.com', path: '/acc' }, SITE, false],
  [{ domain: '.example.com', path: '/', secure: true }, 'http://www.example.com/', false],
  [{ domain: 'localhost', path: '/', secure: true }, 'http://localhost/', true],
])('whether %o goes to %s: %s', (cookie, url, applies) => {
  expect(cookieApplies(cookie, new URL(url))).toBe(applies)
})

test('reads what a server sets, the age before the date', () => {
  const header =
    'id=a=b; Path=/x; Domain=.example.com; Expires=Thu, 01 Jan 1970 00:00:00 GMT; Max-Age=60; HttpOnly; Secure; SameSite=None'
  const { expirationDate, ...details } = parseSetCookie(header, SITE)
  expect(details).toEqual({
    url: SITE,
    name: 'id',
    value: 'a=b',
    path: '/x',
    domain: '.example.com',
    httpOnly: true,
    secure: true,
    sameSite: 'no_restriction',
  })
  expect(expirationDate).toBeGreaterThan(Date.now() / 1000 + 50)
})
