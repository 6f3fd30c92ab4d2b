import { expect, test } from 'vitest'
import { sha256 } from '../../../core/digest.ts'
import { CARDS, layoutEvidence, type Item } from '../layout/proof/testing.ts'
import {
  createXiaohongshuGenerationReceipt,
  getOwnedXiaohongshuGenerationOutput,
  isOwnedXiaohongshuGenerationReceipt,
} from './generation-receipt.ts'
import { CARD_URLS, imageNode, requestBody, responseBody } from './testing.ts'

const check = (changes: object = {}) =>
  createXiaohongshuGenerationReceipt({
    evidence: layoutEvidence(),
    requestBody: requestBody(),
    responseBody: responseBody(),
    httpStatus: 200,
    ...changes,
  })
const asking = (...cards: Item[][]) => ({ requestBody: requestBody(cards) })
const withCover = (changes: object) => ({ requestBody: requestBody(CARDS, changes) })
const withLastCard = (address: string) => ({
  responseBody: responseBody(CARD_URLS.with(2, address)),
})
const SECOND: Item[] = ['乙', 1, '丙']

test('only the receipt itself is owned, and only it leads to the addresses', () => {
  const checked = check()
  const receipt = checked.ready ? checked.receipt : undefined
  const digests = { inputDigest: sha256(requestBody()), responseDigest: sha256(responseBody()) }
  expect(receipt).toMatchObject({ cardCount: 3, sourceImageCount: 2, textLength: 3, ...digests })
  expect([receipt, { ...receipt }].map(isOwnedXiaohongshuGenerationReceipt)).toEqual([true, false])
  expect(getOwnedXiaohongshuGenerationOutput(receipt)).toEqual({ expectedRenderedUrls: CARD_URLS })
})

test('white space, line breaks and styles change nothing', () => {
  const bold = { type: 'text', text: '\u200B甲 ', marks: [{ type: 'bold' }] }
  const first = [
    bold,
    { type: 'hardBreak' },
    imageNode(0, { percent: '100' }),
    { type: 'paragraph' },
  ]
  const body = requestBody([first, SECOND], { titleText: '春日 \n笔记', darkMode: true })
  expect(check({ requestBody: body }).reason).toBe('generation-verified')
})

test.each([
  ['copied evidence', { evidence: structuredClone(layoutEvidence()) }, 'layout-evidence-unowned'],
  ['a key that poisons objects', withCover({ constructor: 1 }), 'request-json-invalid'],
  ['another title', withCover({ titleText: '春日笔记' }), 'cover-mismatch'],
  ['an author', withCover({ authorText: '某人' }), 'cover-mismatch'],
  ['a cover picture', withCover({ styleType: 1 }), 'cover-mismatch'],
  ['a card more', asking([], ...CARDS), 'request-card-count-mismatch'],
  ['a changed paragraph', asking(['甲。', 0], SECOND), 'request-text-mismatch'],
  ['a dropped image', asking(['甲'], SECOND), 'source-image-count-mismatch'],
  ['swapped images', asking(['甲', 1], ['乙', 0, '丙']), 'source-image-key-mismatch'],
  ['a moved image', asking([0, '甲'], SECOND), 'source-image-prefix-mismatch'],
  ['text on another card', asking(['甲', 0, '乙'], [1, '丙']), 'layout-card-mismatch'],
  [
    'an image inside a paragraph',
    asking(['甲', { type: 'paragraph', content: [imageNode(0)] }], SECOND),
    'unknown-semantic-node',
  ],
  [
    'a link',
    asking([{ type: 'text', text: '甲', marks: [{ type: 'link' }] }, 0], SECOND),
    'unknown-semantic-node',
  ],
  [
    'a text beside an image',
    asking(['甲', imageNode(0, {}, { Alt: '推广' })], SECOND),
    'request-image-attrs-invalid',
  ],
  [
    'a description',
    asking(['甲', imageNode(0, { desc: '推广' })], SECOND),
    'request-image-invalid',
  ],
  [
    'half an upload',
    asking(['甲', imageNode(0, { percent: 50 })], SECOND),
    'request-image-invalid',
  ],
  ['another status', { httpStatus: 201 }, 'response-http-unconfirmed'],
  ['a number that overflows', { responseBody: '{"code":1e400}' }, 'response-json-invalid'],
  ['a failure', { responseBody: responseBody().replace('true', 'false') }, 'response-invalid'],
  [
    'a card less in the answer',
    { responseBody: responseBody(CARD_URLS.slice(1)) },
    'response-card-count-mismatch',
  ],
  ['a card from elsewhere', withLastCard('https://example.com/card'), 'response-url-invalid'],
  ['one card under two signatures', withLastCard(`${CARD_URLS[0]}2`), 'response-duplicate-url'],
])('%s gets no receipt', (_name, changes, reason) => {
  expect(check(changes)).toEqual({ ready: false, reason })
})
