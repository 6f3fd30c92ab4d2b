import { expect, test } from 'vitest'
import { computeSalePrice } from './resource-draft.ts'

test.each([
  ['123.45', '20', '', '149.00'],
  ['123.45', '20', '5.5', '154.50'],
  ['123.45', '', '10', '133.45'],
  ['99.99', '0.5', '0', '101.00'],
  ['1.00', '1000', '0', '11.00'],
  ['1.00', '1000.01', '0', undefined],
  ['1.00', '0', '100000.01', undefined],
  ['0.00', '20', '0', undefined],
  ['9999999999.99', '1', '0', undefined],
  ['10.00', '1e2', '0', undefined],
])('a cost of %s with "%s" per cent and "%s" on top sells at %s', (cost, percent, fixed, price) => {
  expect(computeSalePrice(cost, { percent, fixed })).toBe(price)
})
