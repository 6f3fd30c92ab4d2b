import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import { canonicalJson } from './content-hash.ts'
import { readPublishingMaterials } from './publishing-materials.ts'

const location = { name: '西湖', address: '' }
const image = (change: object = {}) => ({
  assetId: 'a',
  url: '/a.png',
  name: '',
  material: { kind: 'photo', capturedOn: '2024-02-29', location, confirmedAt: '', ...change },
})

function article(change: object = {}) {
  const materials = { version: 1, images: [image()], capturedOn: '', location, ...change }
  return {
    title: '题',
    content: '文',
    materials,
    materialsHash: sha256(canonicalJson(['题', '文', materials])),
  }
}

test('facts are bound by a hash that ignores the order of members', () => {
  const { materials } = article({ images: [] })
  const materialsHash = sha256(
    '["题","文",{"capturedOn":"","images":[],"location":{"address":"","name":"西湖"},"version":1}]',
  )
  const read = readPublishingMaterials({ title: '题', content: '文', materials, materialsHash })
  expect(read).toEqual({ materials, materialsHash })
  expect(read.materials).not.toBe(materials)
})

test('the second version adds a place and a day of publication', () => {
  const given = article({
    version: 2,
    publicationLocation: { ...location, source: 'article' },
    publicationDate: '',
  })
  expect(readPublishingMaterials(given).materials).toEqual(given.materials)
})

test.each([
  ['a changed article', { ...article(), content: '改' }],
  ['a hash alone', { title: '题', content: '文', materialsHash: article().materialsHash }],
  ['members of the other version', article({ publicationDate: '' })],
  ['21 images', article({ images: Array.from({ length: 21 }, () => image()) })],
  ['a day that never was', article({ capturedOn: '2023-02-29' })],
  ['a time without zone', article({ images: [image({ confirmedAt: '2024-02-29T00:00:00.000' })] })],
  ['a line break in a place', article({ location: { name: '西\n湖', address: '' } })],
])('%s is refused', (_what, given) => {
  expect(() => readPublishingMaterials(given)).toThrow('发布素材快照无效')
})
