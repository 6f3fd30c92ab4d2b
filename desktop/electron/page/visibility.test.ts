import { afterEach, expect, test } from 'vitest'
import { all, innermost, outermost } from './elements.ts'
import { CONCEALED, isVisible, type VisibilityRule } from './visibility.ts'

afterEach(() => document.body.replaceChildren())

test.each<[string, VisibilityRule, boolean]>([
  ['<b></b>', {}, false],
  ['<p style="visibility: hidden"><b>字</b></p>', {}, false],
  ['<b style="opacity: 0">字</b>', {}, true],
  ['<b style="opacity: 0">字</b>', { opacity: true }, false],
  ['<p style="opacity: 0"><b>字</b></p>', { opacity: true }, true],
  ['<p style="opacity: 0"><b>字</b></p>', { opacity: true, inherited: true }, false],
  ['<p aria-hidden="true"><b>字</b></p>', {}, true],
  ['<p aria-hidden="true"><b>字</b></p>', { outside: CONCEALED }, false],
  ['<p style="height: 0; overflow: hidden"><b>字</b></p>', {}, false],
  ['<p style="height: 0"><b>字</b></p>', {}, true],
  ['<p style="height: 0; overflow: hidden"><b style="position: fixed">字</b></p>', {}, true],
  [
    '<p style="width: 0; overflow: clip; position: relative"><b style="position: absolute">字</b></p>',
    {},
    false,
  ],
])('%s under %o: %s', (html, rule, expected) => {
  document.body.innerHTML = html
  expect(isVisible(document.querySelector('b'), rule)).toBe(expected)
})

test('of nested matches the innermost or the outermost are kept', () => {
  document.body.innerHTML = '<i id="outer"><i id="inner"></i></i><i id="alone"></i>'
  const found = all(document, 'i')
  expect(innermost(found).map(({ id }) => id)).toEqual(['inner', 'alone'])
  expect(outermost(found).map(({ id }) => id)).toEqual(['outer', 'alone'])
})
