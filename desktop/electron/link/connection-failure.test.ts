import { expect, test } from 'vitest'
import { connectionFailure } from './connection-failure.ts'

const coded = (code: string) => Object.assign(new Error('secret.example'), { code })

test.each([
  [new Error('net::ERR_NAME_NOT_RESOLVED'), 'dns-failed'],
  [new Error('net::ERR_CERT_AUTHORITY_INVALID'), 'tls-failed'],
  [new Error('net::ERR_CONNECTION_REFUSED'), 'connection-refused'],
  [new Error('net::ERR_FAILED'), 'network-error'],
  [new DOMException('', 'TimeoutError'), 'timeout'],
  [coded('EAI_AGAIN'), 'dns-failed'],
  [new TypeError('fetch failed', { cause: coded('CERT_HAS_EXPIRED') }), 'tls-failed'],
  [{ type: 'error', error: coded('ECONNRESET') }, 'connection-reset'],
  [coded('constructor'), 'network-error'],
  [undefined, 'network-error'],
])('%s counts as %s', (failure, reason) => {
  expect(connectionFailure(failure)).toBe(reason)
})
