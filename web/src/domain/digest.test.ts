import { afterEach, expect, test, vi } from 'vitest'
import { sha256Hex } from './digest.ts'
import { checkRequestId, newRequestId } from './request-id.ts'

afterEach(() => vi.unstubAllGlobals())

/** What browsers leave of `crypto` on a page that came over plain http. */
function leaveSecureContext(): void {
  const { crypto } = window
  vi.stubGlobal('crypto', {
    getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes),
  })
}

test('digests are the same on secure and insecure pages', async () => {
  // Around the lengths at which the padding needs another block.
  const texts = ['', '发布', ...[55, 56, 63, 64, 119, 120].map((length) => 'a'.repeat(length))]
  const secure = await Promise.all(texts.map(sha256Hex))
  leaveSecureContext()
  expect(await Promise.all(texts.map(sha256Hex))).toEqual(secure)
})

test('request ids are UUIDs on insecure pages, too', () => {
  leaveSecureContext()
  const ids = Array.from({ length: 50 }, newRequestId)
  expect(new Set(ids).size).toBe(50)
  for (const id of ids) {
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/u)
  }
})

test.each(['abcdefg', '_abcdefgh', 'a'.repeat(129), 'abcd efgh', 12345678])(
  'the request id %s is refused',
  (id) => {
    expect(() => checkRequestId(id)).toThrow('生成请求标识格式无效')
  },
)
