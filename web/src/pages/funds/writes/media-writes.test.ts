import { expect, test } from 'vitest'
import { ITEM, MEDIUM, QUOTE, QUOTE_REQUEST } from '../../../contracts/official-media/testing.ts'
import { parseMediaOrderItem } from '../../../contracts/official-media/orders.ts'
import { parseMediaQuote } from '../../../contracts/official-media/quote.ts'
import {
  buildItemActionAttempt,
  buildSubmitAttempt,
  buildSupplierCommandAttempt,
  parseStoredAttempt,
} from './write-attempts.ts'
import { checkMediaWriteReceipt } from './write-receipts.ts'
import { allowedItemActions, allowedSupplierCommands, supplierCommandBlock } from './write-rules.ts'

const OWNER = { userId: 'u1', admin: false }
const ADMIN = { userId: 'p1', admin: true }
const STRANGER = { userId: 'u2', admin: false }
const NOW = Date.parse(ITEM.createdAt)
const HOUR = 3_600_000

const itemWith = (change: object) => parseMediaOrderItem({ ...ITEM, ...change })
const delivered = (state: string) => ({ state, label: '供应商', attempts: 1 })
const quote = parseMediaQuote(QUOTE, QUOTE_REQUEST)
const submission = buildSubmitAttempt('u1', quote, { remark: ' 尽快 ', sourceUrl: '' }, NOW)
const rejection = buildItemActionAttempt(ADMIN, itemWith({}), 'reject', {
  reason: '不符',
  supplierNotAccepted: true,
})
const withSupplier = itemWith({ state: 'processing', delivery: delivered('accepted') })
const urging = buildSupplierCommandAttempt(OWNER, withSupplier, 'urge', '\n')

test.each([
  ['pending_review', 'queued', 'start reject cancel', 'cancel'],
  ['processing', 'accepted', 'complete reject urge withdraw refund', 'urge withdraw'],
  ['published', 'refund_refused', 'refund refund', ''],
  ['refunded', 'accepted', '', ''],
])('who may do what to an item that is %s and %s', (state, delivery, admin, owner) => {
  const item = itemWith({ state, delivery: delivered(delivery) })
  const offered = [ADMIN, OWNER, STRANGER].map((actor) =>
    [...allowedItemActions(item, actor), ...allowedSupplierCommands(item, actor)].join(' '),
  )
  expect(offered).toEqual([admin, owner, ''])
})

test.each([
  ['urge', 'accepted', 1, 4 * HOUR - 1, '4小时冷却中'],
  ['urge', 'accepted', 1, 4 * HOUR, ''],
  ['urge', 'unknown', 1, 9 * HOUR, '处理中'],
  ['refund', 'rejected', 2, 9 * HOUR, '已达2次上限'],
  ['withdraw', 'accepted', 1, 9 * HOUR, '已受理撤稿'],
] as const)('%s after one that is %s, try %i, %i ms ago', (action, state, attempts, ms, block) => {
  const texts = { reason: '', lastError: '', nextAttemptAt: '', updatedAt: ITEM.createdAt }
  const item = itemWith({ supplierCommands: [{ action, state, attempts, ...texts }] })
  expect(supplierCommandBlock(item, action, NOW + ms)).toBe(block)
})

test.each([
  ['报价已过期', () => buildSubmitAttempt('u1', quote, { remark: '', sourceUrl: '' }, NOW + HOUR)],
  ['控制字符', () => buildSubmitAttempt('u1', quote, { remark: 'a\nb', sourceUrl: '' }, NOW)],
  [
    '不含账号密码',
    () => buildSubmitAttempt('u1', quote, { remark: '', sourceUrl: 'https://a:b@c.example' }, NOW),
  ],
  ['权限不允许', () => buildItemActionAttempt(OWNER, itemWith({}), 'start', { reason: '好' })],
  ['https 链接', () => buildItemActionAttempt(ADMIN, withSupplier, 'complete', { reason: '好' })],
  ['1 至 200 字', () => buildSupplierCommandAttempt(OWNER, withSupplier, 'withdraw', ' ')],
])('no attempt is built: %s', (message, build) => {
  expect(build).toThrow(message)
})

test.each([submission, rejection, urging])('a stored $kind comes back as it was', (attempt) => {
  const stored = JSON.stringify(attempt)
  expect(JSON.stringify(parseStoredAttempt(JSON.parse(stored), attempt.actorId))).toBe(stored)
  expect(() => parseStoredAttempt(JSON.parse(stored), 'u2')).toThrow('not an attempt')
})

const BALANCES = { success: true, mediaBalance: 0, heldBalance: MEDIUM.cost }
const submitted = (...results: object[]) => ({
  ...BALANCES,
  mode: 'manual',
  providerState: 'not_sent',
  orderId: 'o1',
  results,
})
const rejected = (change: object) => ({
  ...BALANCES,
  item: { ...ITEM, state: 'rejected', version: 2, ...change },
})

test('a receipt that matches its attempt settles it', () => {
  expect(checkMediaWriteReceipt(submitted(ITEM), submission)).toEqual({ orderId: 'o1' })
  expect(checkMediaWriteReceipt(rejected({}), rejection)).toEqual({ orderId: 'o1' })
})

test.each([
  ['lacks a medium', submitted(), submission],
  ['is a cent off', submitted({ ...ITEM, amount: '12.51', price: 12.51 }), submission],
  ["is somebody else's", submitted({ ...ITEM, userId: 'u2' }), submission],
  ['skips a version', rejected({ version: 3 }), rejection],
  ['shows another state', rejected({ state: 'cancelled' }), rejection],
  ['is of another item', rejected({ id: 'i2' }), rejection],
])('a receipt that %s settles nothing', (_, reply, attempt) => {
  expect(() => checkMediaWriteReceipt(reply, attempt)).toThrow('不一致')
})
