/** What a plan may be, and when it is due. */
import {
  SOHU_DECLARATIONS,
  type LiveAccount,
  type PlanConfig,
  type PlanView,
} from '#bridge/publishing-plans.ts'
import { isWhole, oneOf } from '#bridge/shapes.ts'
import { DAY_MS } from '../../core/beijing-time.ts'
import { MAX_ARTICLES_PER_ROUND, type Plan } from './plan.ts'
import {
  failRequest,
  isOneLine,
  parseFields,
  parseId,
  parseInstant,
  parseName,
} from './plan-values.ts'

const MAX_TASKS_PER_ROUND = 100
/** A form that says "now" takes a moment to arrive. */
const START_GRACE_MS = 60_000

const CONFIG_KEYS = [
  'name',
  'groupId',
  'firstAt',
  'endsAt',
  'everyDays',
  'articlesPerRound',
  'maxRounds',
  'titleContains',
  'declareAI',
  'sohuDeclaration',
]
const isSohuDeclaration = oneOf(['', ...SOHU_DECLARATIONS])

/** `reference` is the time of saving, so that a stored plan stays valid as its times pass. */
export function planConfig(
  value: unknown,
  reference: number,
  members: readonly LiveAccount[],
): PlanConfig {
  const fields = parseFields(value, CONFIG_KEYS)
  const name = parseName(fields.name)
  const groupId = parseId(fields.groupId)
  const firstAt = parseInstant(fields.firstAt)
  const endsAt = parseInstant(fields.endsAt)
  const { everyDays, articlesPerRound, maxRounds, declareAI } = fields
  const titleContains = typeof fields.titleContains === 'string' ? fields.titleContains.trim() : ''
  const sohuDeclaration = fields.sohuDeclaration ?? ''

  const mostArticles = Math.min(MAX_ARTICLES_PER_ROUND, MAX_TASKS_PER_ROUND / members.length)
  const hasRhythm =
    isWhole(everyDays, 1, 90) &&
    isWhole(articlesPerRound, 1, mostArticles) &&
    isWhole(maxRounds, 1, 365)
  const hasFilter = titleContains.length <= 80 && isOneLine(titleContains)
  const hasDeclarations = typeof declareAI === 'boolean' && isSohuDeclaration(sohuDeclaration)
  const isAhead = isWithinYear(Date.parse(firstAt), Date.parse(endsAt), reference)
  if (!hasRhythm || !hasFilter || !hasDeclarations || !isAhead) {
    failRequest('计划须在未来365天内：间隔1～90天、每轮1～10篇、最多1～365轮，每轮不超过100个目标')
  }
  const rhythm = { everyDays, articlesPerRound, maxRounds }
  return { name, groupId, firstAt, endsAt, ...rhythm, titleContains, declareAI, sohuDeclaration }
}

/** The first time on the plan's grid that lies after now. Those that were missed are not made up. */
export function nextSlot({ config }: Pick<Plan, 'config'>, now: number): string {
  const start = Date.parse(config.firstAt)
  const stepMs = config.everyDays * DAY_MS
  const steps = now < start ? 0 : Math.floor((now - start) / stepMs) + 1
  return new Date(start + steps * stepMs).toISOString()
}

export function isClosed(plan: Plan, now: number): boolean {
  return isExpired(plan, now) || plan.rounds >= plan.config.maxRounds
}

/** Whether the plan may arrange a round, once its time has come. */
export function isActive(plan: Plan, now: number): boolean {
  return plan.enabled && !isClosed(plan, now)
}

export function planView(plan: Plan, now: number): PlanView {
  const { pending, formerMembers: _former, loginFailuresAcknowledged: _keys, ...shown } = plan
  return { ...shown, hasPending: pending !== undefined, state: stateOf(plan, now) }
}

function stateOf(plan: Plan, now: number): PlanView['state'] {
  if (plan.pending) return 'unconfirmed'
  if (isClosed(plan, now)) return isExpired(plan, now) ? 'expired' : 'completed'
  return plan.enabled ? 'enabled' : 'paused'
}

function isExpired({ config }: Plan, now: number): boolean {
  return now >= Date.parse(config.endsAt)
}

function isWithinYear(first: number, end: number, reference: number): boolean {
  if (first < reference - START_GRACE_MS) return false
  return end > Math.max(first, reference) && end <= reference + 365 * DAY_MS
}
