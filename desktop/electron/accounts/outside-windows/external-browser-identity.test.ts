import { expect, test } from 'vitest'
import {
  clientHintPlatform,
  externalBrowserUserAgent,
  rewriteExternalRequestHeaders,
} from './external-browser-identity.ts'

const PLAIN =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/148.0.7100.9 Safari/537.36'

test.each([
  PLAIN.replace(' Chrome/', ' VYR桌面-1/0.1.0 Chrome/').replace(
    ' Safari/',
    ' Electron/45.8.2 Safari/',
  ),
  PLAIN.replace(' Safari/', ' Electron/45.8.2 Safari/'),
  PLAIN,
])('the user agent of %s is a plain one', (userAgent) => {
  expect(externalBrowserUserAgent(userAgent)).toBe(PLAIN)
})

test('headers tell of one browser, whatever they told before', () => {
  const headers = {
    Accept: '*/*',
    'user-agent': 'Electron/45',
    'sec-ch-ua-form-factors': '"Tablet"',
  }
  expect(rewriteExternalRequestHeaders(headers, PLAIN)).toEqual({
    Accept: '*/*',
    'User-Agent': PLAIN,
    'Sec-CH-UA': '"Chromium";v="148", "Google Chrome";v="148", "Not?A_Brand";v="99"',
    'Sec-CH-UA-Full-Version-List':
      '"Chromium";v="148.0.7100.9", "Google Chrome";v="148.0.7100.9", "Not?A_Brand";v="99.0.0.0"',
    'Sec-CH-UA-Mobile': '?0',
    'Sec-CH-UA-Platform': '"Windows"',
    'Sec-CH-UA-Platform-Version': '"15.0.0"',
    'Sec-CH-UA-Arch': '"x86"',
    'Sec-CH-UA-Bitness': '"64"',
    'Sec-CH-UA-Model': '""',
    'Sec-CH-UA-Full-Version': '"148.0.7100.9"',
    'Sec-CH-UA-WoW64': '?0',
  })
})

test('without any user agent the headers keep silent about the browser', () => {
  expect(rewriteExternalRequestHeaders({ 'Sec-CH-UA': '"Electron"', Accept: '*/*' })).toEqual({
    Accept: '*/*',
  })
})

test.each([
  ['Macintosh; Intel Mac OS X 10_15_7', 'MacIntel'],
  ['X11; Linux x86_64', 'Linux x86_64'],
])('scripts on %s see the platform %s', (system, platform) => {
  expect(clientHintPlatform(`Mozilla/5.0 (${system})`)).toBe(platform)
})
