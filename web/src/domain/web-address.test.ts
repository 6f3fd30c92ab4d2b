import { expect, test } from 'vitest'
import { safeHref } from './web-address.ts'

test.each([
  [' /articles?id=1 ', '/articles?id=1'],
  ['HTTPS://Brand.example', 'https://brand.example/'],
  ['//brand.example', ''],
  ['javascript:alert(1)', ''],
  ['brand.example', ''],
  [7, ''],
])('a link to %s leads to "%s"', (value, href) => {
  expect(safeHref(value)).toBe(href)
})
