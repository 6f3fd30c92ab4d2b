import { ensure, isNumber, matches } from '../readers.ts'

/** Money is counted in whole cents, so that no sum is ever rounded. */
export const MAX_AMOUNT_CENTS = 999_999_999_999

const isAmount = matches(/^(?:0|[1-9]\d{0,9})(?:\.\d{1,2})?$/u)

/** The cents of a plain decimal amount, given as a text or a number. */
export function parseAmountCents(value: unknown, zeroAllowed = false): number {
  const amount = isNumber(value) ? String(value) : value
  ensure(isAmount(amount), '金额须为普通十进制数字，最多保留两位小数')
  const cents = Math.round(Number(amount) * 100)
  ensure(cents > 0 || zeroAllowed, '金额须在 0.01 至 9,999,999,999.99 之间')
  return cents
}

/** The amount as requests carry it: "0.5" becomes "0.50". */
export function normalizeAmount(text: string): string {
  return amountText(parseAmountCents(text.trim()))
}

const display = new Intl.NumberFormat('zh-CN', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
})

/** The amount as people read it, or "—" when it is none. */
export function formatAmount(value: unknown): string {
  try {
    return display.format(parseAmountCents(value, true) / 100)
  } catch {
    return '—'
  }
}

/** What a new account is given to start with. */
export interface InitialBalances {
  initialCredit?: string
  initialMedia?: string
}

const INITIAL_LABELS = { initialCredit: '初始算力', initialMedia: '初始媒体余额' }

/** The balances to send with a new account. Blank and zero ones are left out. */
export function initialBalanceFields(
  input: InitialBalances,
  labels: Required<InitialBalances> = INITIAL_LABELS,
): InitialBalances {
  const fields: InitialBalances = {}
  for (const key of ['initialCredit', 'initialMedia'] as const) {
    const cents = initialCents(input[key]?.trim() ?? '', labels[key])
    if (cents > 0) fields[key] = amountText(cents)
  }
  return fields
}

function initialCents(amount: string, label: string): number {
  if (amount === '') return 0
  try {
    return parseAmountCents(amount, true)
  } catch (cause) {
    const message = `${label}须为 0 至 9,999,999,999.99 的金额，最多保留两位小数`
    throw new Error(message, { cause })
  }
}

/** Cents as requests and replies write them: 1250 becomes "12.50". */
export function amountText(cents: number): string {
  return (cents / 100).toFixed(2)
}
