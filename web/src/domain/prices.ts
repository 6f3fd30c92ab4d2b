import { isRecord, isWhole } from '#bridge/shapes.ts'

/** Prices and costs are whole credits. */
export const MIN_UNIT_PRICE = 1
export const MAX_UNIT_PRICE = 100_000

/** What an action costs until the service's price table says otherwise. */
export const GENERATION_UNIT_COST = 10
export const KEYWORD_UNIT_COST = 5
export const MONITOR_UNIT_COST = 3
export const IMAGE_TEXT_UNIT_COST = 7
export const KNOWLEDGE_UNIT_COST = 2
export const COMMAND_PROMPT_UNIT_COST = 1
export const ALBUM_DESCRIPTION_UNIT_COST = 1

export function isValidPrice(value: unknown): value is number {
  return isWhole(value, MIN_UNIT_PRICE, MAX_UNIT_PRICE)
}

/** The unit cost that a reply names, or the default one when it names none. */
export function readUnitCost(value: unknown, fallback: number): number {
  if (value === undefined) return fallback
  if (!isValidPrice(value)) throw new Error('单价无效')
  return value
}

/** The price that the user agreed to, if the request carries one. */
export function readConfirmedCost(request: unknown, field = 'expectedCost'): number | undefined {
  if (!isRecord(request) || !(field in request)) return undefined
  const cost = request[field]
  if (isValidPrice(cost)) return cost
  throw new Error(field === 'expectedUnitCost' ? '请先确认本次操作单价' : '请先确认本次操作报价')
}
