import { expect, test } from 'vitest'
import { describeLedgerEntry, describeMediaLedgerEntry } from './ledger-texts.ts'

test.each([
  [
    { type: 'reserve', amount: 0, deltaAvailable: -10, deltaHeld: 10 },
    'neutral|预留算力|预留 10|可用 -10|预留 +10',
    'neutral|投稿冻结|冻结 ¥10.00|可用 -10.00|冻结 +10.00',
  ],
  [
    { type: 'capture', amount: -1200.5, deltaAvailable: 0, deltaHeld: -1200.5 },
    'out|预留结算|-1,200.5|可用 0|预留 -1,200.5',
    'out|发布结算|-1,200.50|可用 0.00|冻结 -1,200.50',
  ],
  [
    { type: 'transfer', amount: 50, deltaAvailable: 50, deltaHeld: 0 },
    'in|转入|+50',
    'in|收到划拨|+50.00',
  ],
  [{ type: 'transfer', amount: -50 }, 'out|转出|-50', 'out|划拨支出|-50.00'],
  [{ type: 'constructor', amount: 0 }, 'neutral|其他变动|无净变动', 'neutral|其他变动|无净变动'],
])('%o as credits and as media balance', (movement, ...expected) => {
  const entry = { id: 'e1', reason: '', balance: 0, createdAt: '', ...movement }
  const lines = [describeLedgerEntry(entry), describeMediaLedgerEntry(entry)].map(
    ({ direction, label, quantity, changes }) => [direction, label, quantity, ...changes].join('|'),
  )
  expect(lines).toEqual(expected)
})
