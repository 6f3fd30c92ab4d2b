import { expect, test } from 'vitest'
import { decodePackBase64, FUNCTION_MAX_BYTES, isPageFunction } from './page-pack-codec.ts'

test('base64 counts in its canonical form only, up to the limit', () => {
  expect(decodePackBase64('aGk=', 2).toString()).toBe('hi')
  expect(() => decodePackBase64('aGk=', 1)).toThrow('网页适配包编码无效')
})

test.each([
  ['loose bits at the end', 'aGl='],
  ['missing padding', 'aGk'],
  ['white space', 'aG k'],
  ['the alphabet of addresses', '-_-_'],
  ['nothing', ''],
  ['no text', null],
])('base64 with %s is refused', (_what, text) => {
  expect(() => decodePackBase64(text, 10)).toThrow('网页适配包编码无效')
})

test.each<[unknown, boolean]>([
  [() => {}, true],
  [{ source: 'function read() {}' }, true],
  [{ source: 'async function () {}' }, true],
  [{ source: 'async () => {}' }, true],
  [{ source: '() => {}' }, true],
  [{ source: 'functional()' }, false],
  [{ source: 'alert(1)' }, false],
  [{ source: `() => "${'中'.repeat(FUNCTION_MAX_BYTES / 3)}"` }, false],
  [Object.create({ source: '() => {}' }), false],
  ['() => {}', false],
])('page function %#', (value, accepted) => {
  expect(isPageFunction(value)).toBe(accepted)
})
