/*
 * Checks that the parsers refuse a quote or an order with the right message, by changing a valid
 * sample in one place or two, and that only plain web addresses become links.
 */
import { expect, test } from 'vitest'
import { safeMediaLink } from './fields.ts'
import { parseMediaOrderDetail, parseMediaOrderItem } from './orders.ts'
import { parseMediaQuote } from './quote.ts'
import { ITEM, MEDIUM, QUOTE, QUOTE_REQUEST } from './testing.ts'

/**
 * Replaces the whole list, because a change is spread over `QUOTE` one level deep only.
 */
const quoted = (change: object) => ({ media: [{ ...MEDIUM, ...change }] })

test.each([
  ['报价合计与明细不一致', { total: '12.51' }],
  ['报价对应的稿件或分类已变化', { article: { ...QUOTE.article, id: 'a2' } }],
  ['报价对应的媒体已变化', quoted({ id: 'm2' })],
  ['报价对应的媒体已变化', quoted({ enabled: false })],
  ['报价对应的投放版位已变化', quoted({ selectedPlacement: 'headline' })],
  ['媒体报价字段不一致', quoted({ cost: 12.51 })],
  ['金额须在 0.01', quoted({ amount: '0.00', cost: 0 })],
  ['大V认证字段无法确认', quoted({ profile: { vFlag: 4 } })],
])('a quote is refused: %s', (message, change) => {
  expect(() => parseMediaQuote({ ...QUOTE, ...change }, QUOTE_REQUEST)).toThrow(message)
})

// The rows with two faults fix the order of the checks: state before price, price before
// placement.
test.each([
  ['订单履约状态无法确认', { providerState: 'sent', price: 1 }],
  ['订单金额无法确认', { price: 1, placement: 'banner' }],
  ['订单投放版位无法确认', { placement: 'banner' }],
  ['供应商指令列表无法确认', { supplierCommands: [{}, {}, {}, {}] }],
])('an order item is refused for its first fault: %s', (message, change) => {
  expect(() => parseMediaOrderItem({ ...ITEM, ...change })).toThrow(message)
})

test("an order with somebody else's item is refused", () => {
  // Quote, article and total can be left out, as ownership is checked before they are read.
  const order = { id: 'o1', userId: 'u2', items: [ITEM], events: [] }
  expect(() => parseMediaOrderDetail(order)).toThrow('投稿详情所属账号无法确认')
})

// The last address is short enough as typed, but each of its 300 characters takes nine once
// encoded, 2700 in all and so over 2048.
test.each([
  [' HTTPS://News.example ', 'https://news.example/'],
  ['data:text/html,a', ''],
  ['https://name@news.example/', ''],
  [`https://news.example/${'长'.repeat(300)}`, ''],
])('only a plain web address becomes a link (%#)', (text, link) => {
  expect(safeMediaLink(text)).toBe(link)
})
