import { afterEach, expect, test, vi } from 'vitest'
import { checkRequestId, newRequestId } from './request-id.ts'

afterEach(() => vi.unstubAllGlobals())

test('request ids are UUIDs on insecure pages, too', () => {
  const { crypto } = window
  vi.stubGlobal('crypto', {
    getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes),
  })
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
