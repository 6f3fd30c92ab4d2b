import type { LedgerEntry } from '../../../contracts/funds/ledger.ts'
import { formatAmount } from '../../../contracts/funds/money.ts'

/** An entry as people read it. */
export interface LedgerTexts {
  direction: 'in' | 'out' | 'neutral'
  label: string
  reason: string
  /** How it shifted money between what is available and what is held. */
  changes: string[]
  quantity: string
  balance: string
  /** Empty when the entry doesn't tell. */
  held: string
}

interface Wording {
  labels: ReadonlyMap<string, string>
  transfer: { in: string; out: string }
  heldWord: string
  balanceWord: string
  currency: string
  format: (magnitude: number) => string
}

const ledgerNumber = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 12 })

export function formatLedgerNumber(value: number): string {
  return ledgerNumber.format(value)
}

const CREDIT_WORDING: Wording = {
  labels: new Map([
    ['grant', '充值'],
    ['recharge', '充值'],
    ['deduct', '手动扣减'],
    ['manual_deduct', '手动扣减'],
    ['debit', '消费'],
    ['consume', '消费'],
    ['capture', '预留结算'],
    ['reserve', '预留算力'],
    ['release', '释放预留'],
    ['refund', '消费退款'],
    ['generation', '文章生成'],
    ['keyword', '提问词生成'],
    ['monitor', '监控提问词'],
    ['expiry', '算力到期'],
  ]),
  transfer: { in: '转入', out: '转出' },
  heldWord: '预留',
  balanceWord: '余额',
  currency: '',
  format: formatLedgerNumber,
}

const MEDIA_WORDING: Wording = {
  labels: new Map([
    ['grant', '平台增加'],
    ['recharge', '平台增加'],
    ['platform_grant', '平台增加'],
    ['deduct', '平台扣减'],
    ['manual_deduct', '平台扣减'],
    ['transfer_in', '收到划拨'],
    ['transfer_out', '划拨支出'],
    ['reserve', '投稿冻结'],
    ['capture', '发布结算'],
    ['release', '释放冻结'],
    ['refund', '投稿退款'],
    ['consume', '消费'],
    ['debit', '消费'],
    ['official_media_submit', '投稿扣款'],
  ]),
  transfer: { in: '收到划拨', out: '划拨支出' },
  heldWord: '冻结',
  balanceWord: '可用余额',
  currency: '¥',
  format: formatAmount,
}

export function describeLedgerEntry(entry: LedgerEntry): LedgerTexts {
  return describe(entry, CREDIT_WORDING)
}

export function describeMediaLedgerEntry(entry: LedgerEntry): LedgerTexts {
  const texts = describe(entry, MEDIA_WORDING)
  return { ...texts, reason: texts.reason || texts.label }
}

function describe(entry: LedgerEntry, wording: Wording): LedgerTexts {
  const { type, amount, balance, deltaAvailable, deltaHeld, heldBalance } = entry
  const { heldWord, format } = wording
  const side = amount > 0 ? 'in' : 'out'
  // The check of the page has made sure that reserving and releasing have no amount.
  const neutral = amount === 0
  const signed = (value: number) =>
    `${value > 0 ? '+' : ''}${value < 0 ? '-' : ''}${format(Math.abs(value))}`

  const changes = []
  if (neutral || deltaHeld) {
    if (deltaAvailable !== undefined) changes.push(`可用 ${signed(deltaAvailable)}`)
    if (deltaHeld !== undefined) changes.push(`${heldWord} ${signed(deltaHeld)}`)
  }
  return {
    direction: neutral ? 'neutral' : side,
    label: type === 'transfer' ? wording.transfer[side] : (wording.labels.get(type) ?? '其他变动'),
    reason: entry.reason,
    changes,
    quantity: neutral ? neutralQuantity(entry, wording) : signed(amount),
    balance: `${wording.balanceWord} ${format(balance)}`,
    held: heldBalance === undefined ? '' : `${heldWord}余额 ${format(heldBalance)}`,
  }
}

function neutralQuantity({ type, deltaHeld }: LedgerEntry, wording: Wording): string {
  let word = '无净变动'
  if (type === 'reserve') word = wording.heldWord
  if (type === 'release') word = '释放'
  return deltaHeld ? `${word} ${wording.currency}${wording.format(Math.abs(deltaHeld))}` : word
}
