import { expect, test } from 'vitest'
import { parseCookies } from './credential-cookies.ts'

const COOKIE = { name: 'a', value: 'b', domain: '.Zhihu.com', path: '/' }
const many = (length: number, value = 'b') => Array.from({ length }, () => ({ ...COOKIE, value }))
const detail = (rule: string) => `登录凭证格式不兼容（COOKIE_${rule}），`

test('keeps cookies exactly as they are', () => {
  const cookies = [
    { ...COOKIE, name: '', value: '', hostOnly: true, expirationDate: 0, sameSite: 'lax' },
    { ...COOKIE, secure: false, httpOnly: true, session: false, expirationDate: 1.5 },
  ]
  expect(parseCookies(cookies)).toEqual(cookies)
  expect(parseCookies(many(1000))).toHaveLength(1000)
})

test.each<[refused: string, cookies: unknown, message: string]>([
  ['no list', { ...COOKIE }, '登录凭证为空或格式无效'],
  ['an empty list', [], '登录凭证为空或格式无效'],
  ['1001 cookies', many(1001), '登录凭证为空或格式无效'],
  ['more than 1 MiB', many(400, '中'.repeat(1000)), '登录凭证过大'],
  ['no object', ['a=b'], '登录凭证格式无效'],
  ['an unknown field', [{ ...COOKIE, priority: 'high' }], detail('UNKNOWN_FIELD')],
  ['a missing name', [{ ...COOKIE, name: undefined }], detail('NAME_TYPE')],
  ['a long value', [{ ...COOKIE, value: 'x'.repeat(16_385) }], detail('VALUE_LENGTH')],
  ['a delete character', [{ ...COOKIE, value: '\x7f' }], detail('VALUE_CONTROL')],
  ['a domain with a port', [{ ...COOKIE, domain: 'zhihu.com:80' }], detail('DOMAIN_FORMAT')],
  ['a relative path', [{ ...COOKIE, path: 'a' }], detail('PATH_FORMAT')],
  ['a flag as a number', [{ ...COOKIE, httpOnly: 1 }], detail('HTTPONLY_TYPE')],
  ['a negative expiry', [{ ...COOKIE, expirationDate: -1 }], '登录凭证有效期无效'],
  ['an unknown site rule', [{ ...COOKIE, sameSite: 'None' }], detail('SAMESITE_VALUE')],
])('refuses %s', (_refused, cookies, message) => {
  expect(() => parseCookies(cookies)).toThrow(message)
})
