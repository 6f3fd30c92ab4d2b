import { expect, test } from 'vitest'
import { bodyText } from './body-text.ts'

test.each([
  ['a text of exactly the limit is read', '水a', false, { text: '水a' }],
  ['so is its base64', '5rC0YQ==', true, { text: '水a' }],
  ['the limit counts bytes', '水ab', false, { fault: 'limit' }],
  ['base64 of one byte more', '5rC0YWI=', true, { fault: 'limit' }],
  ['a text too long to be worth decoding', 'abcde', false, { fault: 'shape' }],
  ['an answer without its flag', 'a', undefined, { fault: 'shape' }],
  ['base64 without its padding', 'YQ=', true, { fault: 'base64' }],
  ['base64 with stray bits at its end', 'YR==', true, { fault: 'limit' }],
  ['bytes that are no text', '/w==', true, { fault: 'utf8' }],
  ['half a surrogate pair', '\uD83D', false, { fault: 'utf8' }],
])('%s', (_behaviour, body, base64Encoded, read) => {
  expect(bodyText({ body, base64Encoded }, 4)).toEqual(read)
})
