import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import { canonicalJson } from '../../publishing/content/content-hash.ts'
import { ctripResultDetail, publicCtripUrl } from './ctrip-addresses.ts'
import {
  describeCtripContentDiagnostics,
  sanitizeCtripContentDiagnostics,
} from './ctrip-content-diagnostics.ts'
import { requireCtripMaterialFacts } from './ctrip-material-facts.ts'

const MOBILE_NOTE = 'https://m.ctrip.com/webapp/you/community/detail?articleId=123456'
const SHOT = { capturedOn: '2024-05-20', location: { name: '西湖', address: '龙井路 1 号' } }
const PLACE = { source: 'article', ...SHOT.location }

function image(change: object = {}, url = '/a.png') {
  const material = { kind: 'photo', ...SHOT, confirmedAt: '2024-05-21T00:00:00.000Z', ...change }
  return { assetId: 'a', url, name: '', material }
}

function article(snapshot: object, content = '<p>甲</p><img src="/a.png">') {
  const materials = { version: 1, images: [image()], ...SHOT, ...snapshot }
  const materialsHash = sha256(canonicalJson(['题', content, materials]))
  return { title: '题', content, contentHash: '', materials, materialsHash } as ClaimedArticle
}

const current = (snapshot: object = {}, content?: string) =>
  article({ version: 2, publicationLocation: PLACE, publicationDate: '', ...snapshot }, content)

test('a note takes the article’s own date and place, never those of its photographs', () => {
  expect(requireCtripMaterialFacts(current({ images: [image({}, '')] }))).toEqual({
    publicationVersion: 2,
    dateFactConfigured: false,
    placeFactConfigured: true,
    publicationLocation: PLACE,
    publicationDate: '',
  })
})

test.each([
  [
    'no address',
    current({ publicationLocation: { ...PLACE, address: ' ' } }),
    'PUBLICATION_LOCATION_REQUIRED',
  ],
  ['no image', current({ images: [] }, '<p>甲</p>'), 'MATERIALS_INVALID'],
  ['another image', current({ images: [image({}, '/b.png')] }), 'MATERIALS_INVALID'],
  ['a changed title', { ...current(), title: '别的' }, 'MATERIALS_INVALID'],
  ['no facts', { title: '题', content: '', contentHash: '' }, 'MATERIALS_REQUIRED'],
  ['older facts that agree', article({}), 'FACTS_UNSUPPORTED'],
  [
    'older facts with a gap',
    article({ images: [image({ kind: 'unknown' })] }),
    'MATERIALS_REQUIRED',
  ],
  [
    'a logo with a shooting date',
    article({ images: [image({ kind: 'logo' })] }),
    'MATERIALS_INVALID',
  ],
  ['a photograph of another day', article({ capturedOn: '2024-01-01' }), 'MATERIALS_INVALID'],
])('an article with %s is refused', (_what, refused, code) => {
  expect(() => requireCtripMaterialFacts(refused)).toThrow(
    expect.objectContaining({ code: `CTRIP_${code}` }),
  )
})

test('older facts may be diagnosed, which gives no version to publish by', () => {
  expect(requireCtripMaterialFacts(article({}), { diagnosticOnly: true })).toEqual({
    dateFactConfigured: true,
    placeFactConfigured: true,
  })
})

test('of a page’s report only flags and bounded counts are kept', () => {
  const told = { title: '正文', pending: 'yes', uploadedImages: 40, factsVerified: true }
  expect(sanitizeCtripContentDiagnostics(told)).toEqual({
    uploadedImages: 21,
    dateReaderSupported: false,
    poiReaderSupported: false,
    factsVerified: false,
  })
  expect(describeCtripContentDiagnostics(told)).toContain('；正文=未核对；配图=21+/未核对；')
})

test.each([
  [publicCtripUrl, `${MOBILE_NOTE}&from=app`, MOBILE_NOTE],
  [publicCtripUrl, MOBILE_NOTE.slice(0, -1), null],
  [
    publicCtripUrl,
    'https://you.ctrip.com/travels/a-1/2.html#top',
    'https://you.ctrip.com/travels/a-1/2.html',
  ],
  [publicCtripUrl, 'https://you.ctrip.com/travels/a-1/2.html?token=1', null],
  [
    ctripResultDetail,
    'https://we.ctrip.com/publish/detail?articleId=123456&articleType=1',
    MOBILE_NOTE,
  ],
  [
    ctripResultDetail,
    'https://we.ctrip.com/publish/detail?articleId=123456&articleType=1&edit=1',
    null,
  ],
])('address %#', (rule, address, canonical) => {
  expect(rule(address)).toBe(canonical)
})
