import { expect, test } from 'vitest'
import { UrlPattern } from './url-pattern.ts'

test.each([
  ['<all_urls>', 'vyr://app/login', true],
  ['*://*/*', 'https://example.com/', true],
  ['*://*/*', 'vyr://app/', false],
  ['https://*/*', 'http://example.com/', false],
  ['https://*.example.com/*', 'https://example.com/', true],
  ['https://*.example.com/*', 'https://a.b.example.com/x?y', true],
  ['https://*.example.com/*', 'https://badexample.com/', false],
  ['https://example.com/api/*', 'https://example.com/api/me?x=1', true],
  ['https://example.com/api/*', 'https://example.com/apis', false],
  ['http://127.0.0.1:8787/*', 'http://127.0.0.1:8787/api', true],
  ['http://127.0.0.1:8787/*', 'http://127.0.0.1:8788/api', false],
  ['https://example.com/*', 'https://example.com:8443/', true],
])('whether %s means %s: %s', (pattern, url, matches) => {
  expect(new UrlPattern(pattern).test(new URL(url))).toBe(matches)
})

test('refuses what is no pattern', () => {
  expect(() => new UrlPattern('example.com')).toThrow(TypeError)
})
