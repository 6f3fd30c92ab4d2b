import { expect, test } from 'vitest'
import { isValidPrice, readConfirmedCost, readUnitCost } from './prices.ts'

test('prices are whole credits within their bounds', () => {
  expect([1, 100_000].every(isValidPrice)).toBe(true)
  expect([0, 0.5, -1, 100_001, '5', null].some(isValidPrice)).toBe(false)
})

test('a reply without a unit cost has the default one, never a wrong one', () => {
  expect(readUnitCost(undefined, 10)).toBe(10)
  expect(readUnitCost(3, 10)).toBe(3)
  expect(() => readUnitCost(0, 10)).toThrow('单价无效')
})

test('nothing is paid without a price that the user confirmed', () => {
  expect(readConfirmedCost({})).toBeUndefined()
  expect(readConfirmedCost({ expectedCost: 20 })).toBe(20)
  expect(() => readConfirmedCost({ expectedCost: undefined })).toThrow('请先确认本次操作报价')
  expect(() => readConfirmedCost({ expectedUnitCost: 0 }, 'expectedUnitCost')).toThrow(
    '请先确认本次操作单价',
  )
})
