import { expect, test } from 'vitest'
import { parseLedgerPage, parseMediaLedgerPage } from './ledger.ts'

const ASKED = { page: 1, pageSize: 2, userId: 'u1' }
const ENTRY = {
  id: 'e1',
  type: 'grant',
  reason: '',
  amount: 5,
  balance: 5,
  createdAt: '2025-03-01',
}
const pageOf = (...changes: object[]) => ({
  items: changes.map((change) => ({ ...ENTRY, ...change })),
  total: 9,
  page: 1,
  pageSize: 2,
})

test('an entry keeps what is known of it', () => {
  const deltas = { deltaAvailable: 3, deltaHeld: 2 }
  const reply = pageOf({ ...deltas, heldBalance: null, userId: 'u1', note: 'x' })
  expect(parseLedgerPage(reply, ASKED)).toEqual(pageOf(deltas))
})

test.each([
  ['分页信息不正确', { ...pageOf(), page: 2 }],
  ['分页信息不正确', pageOf({}, {}, {})],
  ['记录无法确认', pageOf({}, {})],
  ['记录无法确认', pageOf({ userId: 'u2' })],
  ['金额无效', pageOf({ balance: -1 })],
  ['变动不一致', pageOf({ deltaAvailable: 3, deltaHeld: 1.9 })],
  ['预留记录不一致', pageOf({ type: 'reserve' })],
])('a page is refused: %s', (message, reply) => {
  expect(() => parseLedgerPage(reply, ASKED)).toThrow(message)
})

test('the media ledger has whole cents, and speaks of itself', () => {
  expect(() => parseMediaLedgerPage(pageOf({ amount: -0.005 }), ASKED)).toThrow('最多保留两位小数')
  expect(() => parseMediaLedgerPage(pageOf({}, {}), ASKED)).toThrow('媒体余额明细记录无法确认')
})
