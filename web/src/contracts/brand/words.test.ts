/*
 * Covers the word library's contract from both ends: typed text and the body of an addition on the
 * way out, lists and counts on the way back. The entries of the list tests derive from one shared
 * object with a member added or replaced, which ties a refusal to that change.
 */
import { expect, test } from 'vitest'
import { checkWordAdd, parseWordAddResult, parseWordList, splitWords } from './words.ts'

test('typed words are separated by commas and line breaks, and each counts once', () => {
  // The enumeration comma 、 separates nothing, so 上海、苏州 stays one word. The final line break
  // leaves an empty piece, which is filtered out.
  expect(splitWords('杭州，上海,, 北京 \r\n上海、苏州\n')).toEqual([
    '杭州',
    '上海',
    '北京',
    '上海、苏州',
  ])
})

test('added words are trimmed, but a repeated one stays', () => {
  // Duplicates are dropped by `splitWords`, not by this check.
  expect(checkWordAdd({ prefixes: [' 杭州', '杭州'] }, 'prefix')).toEqual(['杭州', '杭州'])
})

test.each([
  ['词库参数格式无效', ['杭州']],
  ['词库参数包含不支持的字段', { prefixes: ['杭州'] }],
  ['每次须添加 1～200 个词', { suffixes: [] }],
  ['每个词须为 1～100 字单行文本，不含逗号', { suffixes: ['杭州，上海'] }],
  ['每个词须为 1～100 字单行文本，不含逗号', { suffixes: ['杭\n州'] }],
])('suffixes are not added: %s', (message, body) => {
  expect(() => checkWordAdd(body, 'suffix')).toThrow(message)
})

const entry = { id: 'w1', source: 'manual', status: 'active', createdAt: '2026-03-01T02:00:00Z' }

test('a list names its words by their kind', () => {
  // Strict equality also proves that `suffix` itself is gone from the entry.
  expect(parseWordList([{ ...entry, suffix: '哪家好' }], 'suffix')).toStrictEqual([
    { ...entry, word: '哪家好' },
  ])
})

const word = { ...entry, prefix: '杭州' }

test.each([
  ['词库响应格式无效', { items: [word] }],
  ['词库参数格式无效', [null]],
  ['词库响应格式无效', [word, word]],
  ['词库响应格式无效', [{ ...word, status: 'deleted' }]],
  ['每个词须为 1～100 字单行文本，不含逗号', [entry]],
])('a list is refused: %s', (message, reply) => {
  // Two equal entries fail for their shared id; an entry without `prefix` fails as an empty word.
  expect(() => parseWordList(reply, 'prefix')).toThrow(message)
})

test('the outcome of an addition needs both counts', () => {
  expect(parseWordAddResult({ added: 2, skipped: 0 })).toStrictEqual({ added: 2, skipped: 0 })
  expect(() => parseWordAddResult({ added: 2 })).toThrow('词库保存响应格式无效')
})
