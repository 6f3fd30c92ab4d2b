/*
 * Checks which amounts the money helpers accept, how they turn them into cents and back into text,
 * and what a refused one yields: an error, or a dash where it is only shown.
 */
import { expect, test } from 'vitest'
import { formatAmount, initialBalanceFields, normalizeAmount, parseAmountCents } from './money.ts'

const NO_AMOUNT = '金额须为普通十进制数字，最多保留两位小数'

test.each([
  [' 0.5 ', '0.50'],
  ['12', '12.00'],
  ['9999999999.99', '9999999999.99'],
  ['00.5', NO_AMOUNT],
  ['1.234', NO_AMOUNT],
  ['-1', NO_AMOUNT],
  ['1e3', NO_AMOUNT],
  ['10000000000', NO_AMOUNT],
  ['0.00', '金额须在 0.01 至 9,999,999,999.99 之间'],
])('the amount %j is sent as or refused with %j', (text, outcome) => {
  // Hands back the error message in place of a result, so that one table holds accepted and
  // refused amounts.
  const normalize = () => {
    try {
      return normalizeAmount(text)
    } catch (error) {
      return (error as Error).message
    }
  }
  expect(normalize()).toBe(outcome)
})

test('numbers are read to the cent, also where their binary form is not exact', () => {
  // In binary 1.15 * 100 is 114.99999999999999, so cutting off the fraction would lose a cent.
  // Zero passes here because of the second argument.
  expect([0.07, 1.15, 4.35, 8.2, 0].map((amount) => parseAmountCents(amount, true))).toEqual([
    7, 115, 435, 820, 0,
  ])
})

test('amounts are shown with both decimals, and what is none as a dash', () => {
  // 1e21 turns into the text "1e+21", which the amount pattern refuses.
  expect([12680.5, '0', 1e21, undefined].map(formatAmount)).toEqual(['12,680.50', '0.00', '—', '—'])
})

test('a new account starts with the amounts that were filled in', () => {
  // The media balance of zero leaves no key behind.
  expect(initialBalanceFields({ initialCredit: ' 30 ', initialMedia: '0' })).toEqual({
    initialCredit: '30.00',
  })
  const labels = { initialCredit: '分配算力', initialMedia: '分配媒体余额' }
  // The message starts with the label that the caller passed, not the default one.
  expect(() => initialBalanceFields({ initialMedia: '三' }, labels)).toThrow(
    '分配媒体余额须为 0 至 9,999,999,999.99 的金额，最多保留两位小数',
  )
})
