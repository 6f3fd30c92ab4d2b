import { isText, isWhole } from '#bridge/shapes.ts'
import { parseWebAddress } from '../../domain/web-address.ts'
import { amountText, normalizeAmount, parseAmountCents } from '../funds/money.ts'
import { ensure, isTime, keyOf } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

/** The rules that single members of media replies are read by. Each has its own refusal. */

export const MEDIA_INVALID = '媒体响应格式无法确认，请重新加载'
const BAD_TEXT = '媒体响应字段无法确认，请重新加载'

export function readText(value: unknown, max: number): string {
  ensure(isText(value, 0, max), BAD_TEXT)
  return value
}

/** A text that isn't blank. Unless told otherwise, as long as an id may be. */
export function readName(value: unknown, max = 128): string {
  const name = readText(value, max)
  ensure(name.trim() !== '', BAD_TEXT)
  return name
}

export function readCount(value: unknown, min = 0): number {
  ensure(isWhole(value, min), '媒体响应数字无法确认，请重新加载')
  return value
}

export function readTime(value: unknown): string {
  const time = readText(value, 100)
  ensure(isTime(time), '媒体响应时间无法确认')
  return time
}

export function readTimeOrEmpty(value: unknown): string {
  return value === '' ? '' : readTime(value)
}

/** An amount as text, afterwards with exactly two decimals: equal amounts are equal texts. */
export function readMoney(value: unknown, zeroAllowed = false): string {
  ensure(typeof value === 'string', '媒体金额格式无法确认')
  return zeroAllowed ? amountText(parseAmountCents(value, true)) : normalizeAmount(value)
}

export function readMoneyNumber(value: unknown): number {
  ensure(typeof value === 'number', '媒体余额格式无法确认')
  parseAmountCents(value, true)
  return value
}

/** The service sends prices twice, as text and as number. */
export function isSameMoney(number: unknown, amount: string): boolean {
  return parseAmountCents(readMoneyNumber(number), true) === parseAmountCents(amount)
}

export function sumAmounts(entries: readonly { amount: string }[]): string {
  return amountText(entries.reduce((cents, { amount }) => cents + parseAmountCents(amount), 0))
}

export function readKey<K extends string>(
  value: unknown,
  table: Readonly<Record<K, unknown>>,
  message: string,
): K {
  ensure(keyOf(table)(value), message)
  return value
}

export function readList(value: unknown, message: string, max = Infinity): unknown[] {
  ensure(Array.isArray(value) && value.length <= max, message)
  return value
}

export function areDistinct(values: readonly string[]): boolean {
  return new Set(values).size === values.length
}

/** Where a page stands in its list, once that agrees with the rows it holds. */
export function readPaging(
  reply: Record<string, unknown>,
  rows: readonly { id: string }[],
  message: string,
) {
  const total = readCount(reply.total)
  const page = readCount(reply.page, 1)
  const limit = readCount(reply.limit, 1)
  const fits = limit <= 100 && rows.length <= Math.min(limit, total)
  ensure(fits && areDistinct(rows.map(({ id }) => id)), message)
  return { total, page, limit }
}

export function hasControlCharacter(text: string): boolean {
  return CONTROL_OR_DELETE.test(text)
}

export function normalizeMediaLink(text: string, required = false): string {
  if (!required && text.trim() === '') return ''
  ensure(text.length <= 2048, '链接长度不能超过 2048 字符')
  const url = parseWebAddress(text.trim())
  ensure(
    url !== undefined && !url.username && !url.password,
    '请填写不含账号密码的 http 或 https 链接',
  )
  // Encoding makes an address longer, and a stored attempt must pass this rule again.
  ensure(url.href.length <= 2048, '链接长度不能超过 2048 字符')
  return url.href
}

/** An address that may be shown as a link; else the empty text. */
export function safeMediaLink(text: string): string {
  try {
    return normalizeMediaLink(text)
  } catch {
    return ''
  }
}
