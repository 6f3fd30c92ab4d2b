import { afterEach, expect, test, vi } from 'vitest'
import { sha256Hex } from './digest.ts'

afterEach(() => vi.unstubAllGlobals())

test('digests are the same on secure and insecure pages', async () => {
  // Around the lengths at which the padding needs another block.
  const texts = ['', '发布', ...[55, 56, 63, 64, 119, 120].map((length) => 'a'.repeat(length))]
  const secure = await Promise.all(texts.map(sha256Hex))
  // What browsers leave of `crypto` on a page that came over plain http, as far as it matters here.
  vi.stubGlobal('crypto', {})
  expect(await Promise.all(texts.map(sha256Hex))).toEqual(secure)
})
