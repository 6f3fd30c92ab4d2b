import { expect, test } from 'vitest'
import { markersIn } from '../../../core/markers.ts'
import { textMatch } from './text-match.ts'

/** No two characters alike, so that each excerpt stands in one place only. */
const text = (length: number) =>
  String.fromCodePoint(...Array.from({ length }, (_, index) => 0x4e00 + index))
/** The text of 96 characters with its first excerpts, of 8 each, spoilt. */
const spoilt = (excerpts: number) => 'x'.repeat(excerpts * 12) + text(96).slice(excerpts * 12)

test.each([
  ['white space', '你好 world', '你好world', 'exact'],
  ['punctuation, width and case', '你好，ＷORLD！', '你好world', 'formatted'],
  ['the numbers of steps', '先关水3.5升冲洗再拧', '1.先关水2.3.5升冲洗2.1.再拧', 'formatted'],
  ['an amount that ends a sentence', '共6.', '共5.', ''],
  ['another price', '特价9.9元', '特价19.9元', ''],
  ['nothing but numbers', '1. 2.', '1.2.', 'exact'],
  ['an addition to a short text', `${text(79)}x`, text(79), ''],
  ['an addition to a longer text', `${text(80)}x`, text(80), 'similar'],
  ['much more than the article', text(121), text(100), ''],
  ['two excerpts missing', spoilt(2), text(96), 'similar'],
  ['three excerpts missing', spoilt(3), text(96), ''],
  ['nothing but punctuation', '。', '。', ''],
])('%s', (_difference, shown, expected, verdict) => {
  expect(textMatch(shown, expected)).toBe(verdict)
})

test('a marker is listed each time it stands, and not inside a longer one', () => {
  const images = [{ marker: 'M_1' }, { marker: 'M_10' }, { marker: 'M_2' }]
  expect(markersIn('M_10文M_2M_2', images)).toEqual(['M_10', 'M_2', 'M_2'])
})
