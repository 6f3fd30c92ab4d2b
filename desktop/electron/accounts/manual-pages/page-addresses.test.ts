import { expect, test } from 'vitest'
import { PLATFORM_KEYS } from '#bridge/platforms.ts'
import { allowedAuthNavigation } from '../login-rules/platform-navigation.ts'
import { platformPageOpenError } from './platform-page-failures.ts'
import { platformHome, platformPage } from './page-addresses.ts'

test.each(PLATFORM_KEYS)('a window of %s may show every page that it is sent to', (platform) => {
  const addresses = (['editor', 'management', 'drafts'] as const).map((purpose) =>
    platformPage(platform, purpose),
  )
  for (const address of [...addresses, platformHome(platform)]) {
    expect(allowedAuthNavigation(platform, address), address).toBe(true)
  }
})

test.each([
  [new DOMException('', 'TimeoutError'), 'PUBLISH_PAGE_TIMEOUT'],
  [{ code: 'ERR_CERT_DATE_INVALID' }, 'PUBLISH_PAGE_TLS_FAILED'],
  [{ code: 'ERR_TUNNEL_CONNECTION_FAILED' }, 'PUBLISH_PAGE_NETWORK_FAILED'],
  [{ code: 'ERR_BLOCKED_BY_RESPONSE' }, 'PUBLISH_PAGE_ACCESS_BLOCKED'],
  [new Error('https://secret.example'), 'PUBLISH_PAGE_OPEN_FAILED'],
])('%o reads %s, and nothing of the page', (error, code) => {
  const failure = platformPageOpenError(error, { purpose: 'qualification' })
  expect(failure).toMatchObject({
    code,
    message: expect.stringMatching(/^B站转正答题页[^a-z]+（[A-Z_]+）$/u),
  })
})
