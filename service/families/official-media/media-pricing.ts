import { Refusal } from '../../http.ts'
import { readAmount } from '../funds/money.ts'

/** Cents of an amount, or hundredths of a percentage. Either may be zero. */
export function readCents(value: unknown): number {
  return typeof value === 'string' && /^0(?:\.00?)?$/u.test(value) ? 0 : readAmount(value)
}

/** The percentage is rounded up to a price in whole yuan; the fixed part comes on top. */
export function markupFor(purchaseCents: number, hundredths: number, fixedCents: number): number {
  if (hundredths === 0) return fixedCents
  const price = roundTo(raise(purchaseCents, hundredths), 100, true)
  return price - purchaseCents + fixedCents
}

/** The rule by which an import or a sync gives a new medium its first markup. */
export function readFirstMarkup(pricing: Record<string, unknown>) {
  const hundredths = readCents(pricing.markupPercent)
  const fixedCents = readCents(pricing.fixedFee)
  const unit = ROUNDING_UNITS.get(pricing.rounding)
  if (!unit) throw new Refusal(400, '取整方式无效')
  return (purchaseCents: number) => {
    const raised = raise(purchaseCents, hundredths) + fixedCents
    return Math.max(0, roundTo(raised, unit, pricing.roundUp === true) - purchaseCents)
  }
}

const ROUNDING_UNITS = new Map<unknown, number>([
  ['none', 1],
  ['yuan', 100],
  ['ten-yuan', 1000],
])

function raise(cents: number, hundredths: number): number {
  if (hundredths > 100_000) throw new Refusal(400, '加价比例不能超过 1000%')
  return Number((BigInt(cents) * BigInt(10_000 + hundredths)) / 10_000n)
}

function roundTo(cents: number, unit: number, up: boolean): number {
  const rest = cents % unit
  return cents - rest + (rest > 0 && (up || rest * 2 >= unit) ? unit : 0)
}
