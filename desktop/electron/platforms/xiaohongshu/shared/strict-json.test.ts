import { expect, test } from 'vitest'
import { strictJson } from './strict-json.ts'

const nested = (depth: number) => `${'['.repeat(depth)}1${']'.repeat(depth)}`
const withMembers = (count: number) =>
  JSON.stringify(Object.fromEntries(Array.from({ length: count }, (_, index) => [index, 0])))

test.each([
  [
    'a name that stands in several objects and as a value',
    '{"a":{"a":"a"},"b":[{"a":1},"a","a"],"c":"\\"}"}',
  ],
  ['a value 32 levels down', nested(32)],
  ['128 members', withMembers(128)],
  ['a long text full of escapes', JSON.stringify(['"'.repeat(500_000)])],
])('%s is read', (_case, text) => {
  expect(strictJson(text, 'bad')).toEqual(JSON.parse(text))
})

test.each([
  ['a name repeated through an escape', '{"a":{},"\\u0061":2}'],
  ['a name of the prototype', '{"__proto__":1}'],
  ['a value 33 levels down', nested(33)],
  ['129 members', withMembers(129)],
  ['too many values', JSON.stringify(Array.from({ length: 30_000 }, () => 0))],
  ['an overflowing number', '[1e999]'],
  ['half an emoji', '["\\ud83d"]'],
  ['more than a mebibyte of UTF-8', JSON.stringify('字'.repeat(350_000))],
  ['no body', undefined],
])('%s is refused', (_case, text) => {
  expect(() => strictJson(text, 'bad')).toThrow('bad')
})
