/*
 * Checks that grouping keeps repeated values in order and copes with a header named `constructor`.
 */
import { expect, test } from 'vitest'
import { groupHeaders } from './headers.ts'

test('a server may name its headers as it likes', () => {
  const headers = ['a', 'constructor', 'a'].map((name, index) => ({ name, value: `${index}` }))
  expect(groupHeaders(headers)).toEqual({ a: ['0', '2'], constructor: ['1'] })
})
