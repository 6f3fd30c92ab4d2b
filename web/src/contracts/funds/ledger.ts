import { isRecord, isWhole } from '#bridge/shapes.ts'
import {
  ensure,
  isMissing,
  isNumber,
  isTime,
  matches,
  optional,
  pick,
  text,
  type Shape,
} from '../readers.ts'
import { MAX_AMOUNT_CENTS, parseAmountCents } from './money.ts'

const ENTRY = { id: text(1, 128), type: text(1, 100), reason: text(0, 4000), createdAt: isTime }
const ORIGIN = { operationId: optional(text(1, 128)), version: optional(matches(/^\d{1,100}$/u)) }

/** One movement of credits or of media balance. */
export interface LedgerEntry extends Shape<typeof ENTRY>, Partial<Shape<typeof ORIGIN>> {
  /** The change of the whole: what is available and what is held together. */
  amount: number
  /** What was available, and what was held, afterwards. */
  balance: number
  heldBalance?: number
  deltaAvailable?: number
  deltaHeld?: number
}

export interface LedgerPage {
  items: LedgerEntry[]
  total: number
  page: number
  pageSize: number
}

/** What was asked for, and whose entries they must be. */
interface Expected {
  page: number
  pageSize: number
  userId: string
}

const MALFORMED = '算力响应格式不正确，请重试'
const UNCONFIRMED = '算力明细记录无法确认，请重试'
const BAD_AMOUNT = '算力金额无效，请重新加载'
/** Credits arrive as floating-point numbers with any number of decimals. */
const TOLERANCE = 0.000_01

export function parseLedgerPage(reply: unknown, { page, pageSize, userId }: Expected): LedgerPage {
  ensure(isRecord(reply), MALFORMED)
  const { items, total } = reply
  ensure(
    isWhole(total, 0) &&
      reply.page === page &&
      reply.pageSize === pageSize &&
      Array.isArray(items) &&
      items.length <= Math.min(pageSize, total),
    '算力明细分页信息不正确，请重试',
  )
  const entries = items.map((item) => parseEntry(item, userId))
  ensure(new Set(entries.map(({ id }) => id)).size === entries.length, UNCONFIRMED)
  return { items: entries, total, page, pageSize }
}

/** The same format, but money has whole cents. */
export function parseMediaLedgerPage(reply: unknown, expected: Expected): LedgerPage {
  try {
    const page = parseLedgerPage(reply, expected)
    for (const { amount, balance, deltaAvailable, deltaHeld, heldBalance } of page.items) {
      for (const value of [amount, balance, deltaAvailable, deltaHeld, heldBalance]) {
        parseAmountCents(Math.abs(value ?? 0), true)
      }
    }
    return page
  } catch (cause) {
    const message = cause instanceof Error ? cause.message : '媒体余额明细无法确认'
    throw new Error(message.replaceAll('算力', '媒体余额'), { cause })
  }
}

function parseEntry(item: unknown, ownerId: string): LedgerEntry {
  ensure(isRecord(item), MALFORMED)
  ensure(item.userId === undefined || item.userId === ownerId, UNCONFIRMED)
  const entry: LedgerEntry = {
    ...pick(item, ENTRY, UNCONFIRMED),
    amount: readChange(item.amount),
    balance: readBalance(item.balance),
    ...(!isMissing(item.deltaAvailable) && { deltaAvailable: readChange(item.deltaAvailable) }),
    ...(!isMissing(item.deltaHeld) && { deltaHeld: readChange(item.deltaHeld) }),
    ...(!isMissing(item.heldBalance) && { heldBalance: readBalance(item.heldBalance) }),
    ...pick(item, ORIGIN, UNCONFIRMED),
  }
  const { type, amount, deltaAvailable, deltaHeld } = entry
  if (deltaAvailable !== undefined && deltaHeld !== undefined) {
    const gap = Math.abs(amount - deltaAvailable - deltaHeld)
    ensure(gap <= TOLERANCE, '算力明细变动不一致，请重新加载')
  }
  ensure(amount === 0 || !['reserve', 'release'].includes(type), '算力预留记录不一致，请重新加载')
  return entry
}

function readChange(value: unknown): number {
  ensure(isNumber(value) && Math.abs(value) <= MAX_AMOUNT_CENTS / 100, BAD_AMOUNT)
  return value
}

function readBalance(value: unknown): number {
  const balance = readChange(value)
  ensure(balance >= 0, BAD_AMOUNT)
  return balance
}
