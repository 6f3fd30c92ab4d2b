import { expect, test } from 'vitest'
import { createXiaohongshuLayoutCertificate } from './layout-certificate.ts'
import {
  captureVerifiedXiaohongshuLayoutEvidence,
  isOwnedXiaohongshuLayoutEvidence,
  validateXiaohongshuLayoutReadback,
} from './layout-evidence.ts'
import { validateXiaohongshuLayout } from './layout-model.ts'
import {
  CARDS,
  imageKey,
  KEYS,
  layoutEvidence,
  layoutReadback,
  marker,
  PREPARED,
  shownImage,
  SOURCE_READBACK,
  sourceCertificate,
} from './testing.ts'

const withFirstImage = (changes: object) =>
  layoutReadback([['甲', shownImage(0, changes), '乙', 1, '丙']])

test('a certificate holds the text before each image', () => {
  expect(sourceCertificate()).toMatchObject({
    title: '春日 笔记',
    text: '甲乙丙',
    images: [
      { assetKey: imageKey(0), prefixText: '甲' },
      { assetKey: imageKey(1), prefixText: '甲乙' },
    ],
  })
})

test.each<[string, { prepared?: object; keys?: string[]; readback?: object }, string]>([
  ['a title with a trailing space', { prepared: { title: '题 ' } }, 'prepared-invalid'],
  ['one key for two images', { keys: [imageKey(0), imageKey(0)] }, 'source-keys-invalid'],
  ['a signed address as a key', { keys: [imageKey(0), `${imageKey(1)}?a`] }, 'source-keys-invalid'],
  [
    'an editor that holds the images the other way round',
    { readback: { imageKeys: KEYS.toReversed() } },
    'source-readback-unconfirmed',
  ],
  [
    'an editor that still holds a marker',
    { readback: { markers: [marker(1)] } },
    'source-readback-unconfirmed',
  ],
  [
    'an editor that holds another text',
    { readback: { sourceMatches: false } },
    'source-readback-unconfirmed',
  ],
  ['an image element', { prepared: { html: `${PREPARED.html}<img>` } }, 'prepared-html-invalid'],
  [
    'a relative link',
    { prepared: { html: `${PREPARED.html}<a href="/a"></a>` } },
    'prepared-html-invalid',
  ],
  [
    'markers out of order',
    { prepared: { html: `甲${marker(1)}乙${marker(0)}丙` } },
    'prepared-markers-invalid',
  ],
  [
    'a digit right after a marker',
    { prepared: { html: `甲${marker(0)}乙${marker(1)}0` } },
    'prepared-markers-invalid',
  ],
  ['markup with another text', { prepared: { text: '甲乙丁' } }, 'prepared-text-mismatch'],
  [
    'a letter composed across a marker',
    { prepared: { html: `e${marker(0)}\u0301${marker(1)}`, text: '\u00E9' } },
    'prepared-prefix-invalid',
  ],
])('%s gets no certificate', (_name, { prepared, keys = KEYS, readback }, reason) => {
  const given = [{ ...PREPARED, ...prepared }, keys, { ...SOURCE_READBACK, ...readback }] as const
  expect(createXiaohongshuLayoutCertificate(...given)).toEqual({ ready: false, reason })
})

test('the platform may spread the note over its cards as it likes', () => {
  const spread = layoutReadback([[' 甲\u200B'], [], [0, '', '乙', 1], ['丙']])
  expect(validateXiaohongshuLayoutReadback(sourceCertificate(), spread)).toEqual({
    matches: true,
    reason: 'matched',
    cardCount: 5,
    bodyCardCount: 4,
    imageCount: 2,
    textLength: 3,
  })
})

test.each([
  ['a dropped image', layoutReadback([['甲', 0, '乙丙']]), 'image-count-mismatch'],
  ['swapped images', layoutReadback([['甲', 1, '乙', 0, '丙']]), 'image-key-mismatch'],
  ['a moved image', layoutReadback([['甲', 0, 1, '乙丙']]), 'image-prefix-mismatch'],
  ['a changed paragraph', layoutReadback([['甲', 0, '乙', 1, '丙。']]), 'text-mismatch'],
  ['a title without its space', layoutReadback(CARDS, { title: '春日笔记' }), 'title-mismatch'],
  ['an author on the cover', layoutReadback(CARDS, { author: '某人' }), 'cover-unconfirmed'],
  [
    'an image that shows another address',
    withFirstImage({ currentSrc: imageKey(0) }),
    'image-identity-unproven',
  ],
  ['an image with a source set', withFirstImage({ srcset: true }), 'image-identity-unproven'],
  ['an image that still loads', withFirstImage({ naturalWidth: 0 }), 'image-not-decoded'],
  ['fewer cards than the total', { ...layoutReadback(), totalCards: 4 }, 'layout-incomplete'],
  ["the reader's refusal", { ready: false, reason: 'layout-missing' }, 'layout-unavailable'],
  [
    "the window's answer while the page loads",
    { ready: false, loading: true },
    'layout-dto-invalid',
  ],
])('%s is no evidence', (_name, readback, reason) => {
  const capture = captureVerifiedXiaohongshuLayoutEvidence(sourceCertificate(), readback)
  expect(capture).toEqual({ ready: false, reason })
})

test('copies compare like their originals, but are owned by nobody', () => {
  const evidence = layoutEvidence()
  const copy = structuredClone(evidence)
  expect([evidence, copy].map(isOwnedXiaohongshuLayoutEvidence)).toEqual([true, false])
  expect(Object.isFrozen(evidence.layout.cards[1]?.items[1])).toBe(true)
  expect(validateXiaohongshuLayout(copy.source, copy.layout).matches).toBe(true)
  expect(validateXiaohongshuLayout(sourceCertificate(), copy.layout).reason).toBe(
    'binding-mismatch',
  )
  const { reason } = validateXiaohongshuLayoutReadback(copy.source, layoutReadback())
  expect(reason).toBe('source-certificate-unowned')
})
