import { expect, test } from 'vitest'
import { sanitizeXiaohongshuImageModel } from './image-model.ts'

const KEY = 'https://ros-preview.xhscdn.com/spectrum/1'
const FLAGS = { complete: true, prefixMatches: true, decoded: true, direct: true }
const ROW = { index: 0, ready: true, position: 3, source: KEY, kind: 'hosted', key: KEY, ...FLAGS }
const MODEL = { bound: true, rootId: 1, viewId: 2, textMatchesDom: true }

test('a page can add no field to the model', () => {
  const told = { ...MODEL, sourceDelivery: true, images: [{ ...ROW, nonce: 'n' }] }
  expect(sanitizeXiaohongshuImageModel(told)).toEqual({ ...MODEL, images: [ROW] })
})

test.each([
  ['a signed key', { key: `${KEY}?sign=1` }],
  ["a stranger's host", { key: 'https://evilxhscdn.com/1' }],
  ['a source that is not of its kind', { kind: 'other' }],
  ['another index', { index: 1 }],
  ['a flag that is no boolean', { previewExactCanonical: 1 }],
])('a row with %s is unavailable', (_case, fault) => {
  const { images } = sanitizeXiaohongshuImageModel({ ...MODEL, images: [{ ...ROW, ...fault }] })
  expect(images).toEqual([{ index: 0, ready: false }])
})
