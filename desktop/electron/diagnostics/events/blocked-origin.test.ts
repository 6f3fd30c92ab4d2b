import { expect, test } from 'vitest'
import { safeBlockedOrigin } from './blocked-origin.ts'

test.each([
  ['a scheme alone', 'Weixin:', 'weixin:'],
  ['a host', 'HTTPS://Login.Example/', 'https://login.example'],
  ['a port as it was written', 'http://[::1]:0080', 'http://[::1]:0080'],
  ['no port that cannot be', 'http://a.example:65536', undefined],
  ['no path', 'https://a.example/login', undefined],
  ['no query', 'https://a.example?token=1', undefined],
  ['no login', 'https://me:secret@a.example', undefined],
  ['no long text', `https://${'a'.repeat(300)}`, undefined],
])('tells %s', (_what, raw, origin) => {
  expect(safeBlockedOrigin(raw)).toBe(origin)
})
