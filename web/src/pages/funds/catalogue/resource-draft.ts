import { isWhole } from '#bridge/shapes.ts'
import {
  amountText,
  MAX_AMOUNT_CENTS,
  normalizeAmount,
  parseAmountCents,
} from '../../../contracts/funds/money.ts'
import {
  hasControlCharacter,
  normalizeMediaLink,
  readText,
} from '../../../contracts/official-media/fields.ts'
import { checkMediaCategory } from '../../../contracts/official-media/labels.ts'
import { ensure, isBoolean } from '../../../contracts/readers.ts'

/** A medium as the platform saves it. Only an edit has `expectedVersion`. */
export type ResourceDraft = ReturnType<typeof validateResourceDraft>

const MAX_PERCENT_HUNDREDTHS = 100_000
const MAX_FIXED_CENTS = 10_000_000

/** For what was typed, and again for what comes back from the storage. */
export function validateResourceDraft(draft: Record<string, unknown>, expectedVersion?: unknown) {
  const { enabled } = draft
  const described = {
    category: checkMediaCategory(draft.category),
    name: checkName(draft.name),
    platform: checkText(draft.platform, '所属平台', 100),
    area: checkText(draft.area, '地区', 100),
    amount: normalizeAmount(readText(draft.amount, Infinity)),
  }
  ensure(
    isBoolean(enabled) && (expectedVersion === undefined || isWhole(expectedVersion, 1)),
    '媒体启用状态或版本无效',
  )
  return {
    ...described,
    enabled,
    remark: checkText(draft.remark, '媒体说明', 1000),
    caseLink: normalizeMediaLink(readText(draft.caseLink, Infinity)),
    entranceLink: normalizeMediaLink(readText(draft.entranceLink, Infinity)),
    expectedVersion,
  }
}

/** Whether the medium is as the draft says. */
export function holdsDraft(medium: object, draft: ResourceDraft): boolean {
  const members: Record<string, unknown> = { ...medium }
  const { expectedVersion: _, ...sent } = draft
  return Object.entries(sent).every(([name, value]) => members[name] === value)
}

export interface Markup {
  percent: string
  fixed: string
}

/** As it is sent: a blank field counts as 0. */
export function trimMarkup({ percent, fixed }: Markup): Markup {
  return { percent: percent.trim() || '0', fixed: fixed.trim() || '0' }
}

/** The cost plus the percentage, rounded up to whole yuan, plus the fixed markup. */
export function computeSalePrice(purchase: string, markup: Markup): string | undefined {
  const { percent, fixed } = trimMarkup(markup)
  const [cost, hundredths, fixedCents] = [purchase, percent, fixed].map(findCents)
  if (cost === undefined || hundredths === undefined || fixedCents === undefined) return undefined
  if (hundredths > MAX_PERCENT_HUNDREDTHS || fixedCents > MAX_FIXED_CENTS) return undefined
  // The product can be larger than a number holds exactly.
  const raised = (BigInt(cost) * BigInt(10_000 + hundredths)) / 10_000n
  const rounded = hundredths === 0 ? cost : Number(((raised + 99n) / 100n) * 100n)
  const cents = rounded + fixedCents
  return isWhole(cents, 1, MAX_AMOUNT_CENTS) ? amountText(cents) : undefined
}

function findCents(text: string): number | undefined {
  try {
    return parseAmountCents(text, true)
  } catch {
    return undefined
  }
}

function checkName(value: unknown): string {
  ensure(isPlain(value, 200) && value.trim() !== '', '媒体名称须填写 1 至 200 字，不能包含控制字符')
  return value.trim()
}

function checkText(value: unknown, label: string, max: number): string {
  ensure(isPlain(value, max), `${label}最多 ${max} 字，不能包含控制字符`)
  return value.trim()
}

function isPlain(value: unknown, max: number): value is string {
  return typeof value === 'string' && value.length <= max && !hasControlCharacter(value)
}
