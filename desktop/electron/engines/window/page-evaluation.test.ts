import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { callText, onOriginOnly } from './page-evaluation.ts'

test('a call gets its inputs as data, and runs on no other origin than the one the host saw', () => {
  const question = '"); throw 1; //\u2028'
  const expression = onOriginOnly(
    'https://a.example',
    callText('(text) => text // echo', [question]),
  )
  const runOn = (origin: string): unknown => runInNewContext(expression, { location: { origin } })
  expect(runOn('https://a.example')).toBe(question)
  expect(() => runOn('https://b.example')).toThrow('ENGINE_ORIGIN_CHANGED')
})
