import { expect, test } from 'vitest'
import { externalLink, isRendererNavigation, rendererPath } from './console-address.ts'

test.each([
  ['vyr://app/', true],
  ['vyr://app/login', true],
  ['vyr://app/api/auth/me', false],
  ['vyr://app/%61pi/x', false],
  ['vyr://app/assets/index.js', false],
  ['vyr://app:80/', false],
  ['vyr://user@app/', false],
  ['vyr://other/', false],
  ['vyr://app/%', false],
  ['https://app/login', false],
  ['about:blank', false],
])('%s is a page of the console: %s', (address, expected) => {
  expect(isRendererNavigation(address)).toBe(expected)
})

test('in development the console lives at its own server, and only there', () => {
  const devUrl = 'http://127.0.0.1:5173/'
  expect(isRendererNavigation('http://127.0.0.1:5173/login', devUrl)).toBe(true)
  expect(isRendererNavigation('vyr://app/login', devUrl)).toBe(false)
  expect(isRendererNavigation('http://127.0.0.1:5174/login', devUrl)).toBe(false)
})

test.each([
  ['vyr://app/downloads/setup.exe?x=1#y', 'https://service.example/downloads/setup.exe?x=1#y'],
  ['vyr://app/uploads/../settings', null],
  ['vyr://app/settings', null],
  ['https://other.example/page', 'https://other.example/page'],
  ['https://user:word@other.example/', null],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['no address', null],
])('the system browser gets for %s: %s', (address, expected) => {
  expect(externalLink(address, 'https://service.example')).toBe(expected)
})

test.each([
  ['/a%2F..%2Fsecret', null],
  ['/a%5Cb', null],
  ['/a%00', null],
  ['/a..b/c', '/a..b/c'],
  ['/%E5%93%81', '/品'],
])('the path %s reads as %s', (path, expected) => {
  expect(rendererPath(path)).toBe(expected)
})
