import { expect, test } from 'vitest'
import { PreviewImageCache } from './preview-image-cache.ts'

const MIB = 1024 * 1024

test.each([
  ['many images', 33, 10],
  ['large images', 4, 7 * MIB],
])('%s push out the oldest', (_what, count, length) => {
  const cache = new PreviewImageCache()
  const image = 'a'.repeat(length)
  for (let number = 1; number <= count; number += 1) cache.set(`${number}`, image)
  expect([cache.get('1'), cache.get('2'), cache.get(`${count}`)]).toEqual([undefined, image, image])
})

test('an image that would take half of the room is not kept', () => {
  const cache = new PreviewImageCache()
  cache.set('small', 'a')
  cache.set('large', 'a'.repeat(12 * MIB + 1))
  expect([cache.get('small'), cache.get('large')]).toEqual(['a', undefined])
})
